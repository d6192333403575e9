#pragma once
#include <initializer_list>
#include <string>

#include "Graphics/Gles3/GlslInternal.h"

// Puts the text of a shader together: declarations come as they are needed, each once, and stand before main.

std::string GlslFormat(const char* format, std::initializer_list<std::string> arguments);  // $1 is the first one
std::string GlslFloat(f32 value);

class GlslWriter {
public:
    void Declare(const std::string& line);  // of the whole shader
    void DeclareLocal(const std::string& line);
    void Add(const char* format, std::initializer_list<std::string> arguments);  // a line of main
    // For flow control: the next lines stand further to the right, or to the left again.
    void Indent(i32 steps) { m_indent += steps; }
    std::string UseConst(const std::string& name, u32 rows);
    std::string UseConst(EShaderConst id, u32 rows) { return UseConst(ShaderConstGetName(id), rows); }
    std::string Finish() const;

private:
    std::string m_declarations, m_locals, m_body;
    i32 m_indent = 1;
};

class GlslFragmentWriter : public GlslWriter {
public:
    GlslFragmentWriter(const ShaderPass& pass, GlslFragmentOptions options) : m_pass(pass), m_options(options) {}
    std::string UseColor(u32 index);
    std::string UseTexCoord(u32 index);
    // A 2D texture; `argument` with its comma.
    std::string Sample(u32 unit, const std::string& coord, const char* function, const std::string& argument);
    std::string GetBias(u32 unit) const;  // as such an argument
    const ShaderPass& GetPass() const { return m_pass; }
    GlslFragment Finish();

private:
    const ShaderPass& m_pass;
    const GlslFragmentOptions m_options;
    u32 m_inputs = 0;
};

void GlShaderGenTss(const ShaderPass& pass, GlslFragmentWriter* out);
bool GlslTranslatePixelShader(const ShaderPass& pass, GlslFragmentWriter* out);  // false: it can't be translated
