/*
 * Puts changed bytes of maps, models, pictures, sounds and forms through loading, drawing,
 * clicking and playing, so that a crash or a hang shows up as a failed run. The start function of
 * a test sets up one CWorld and reads or lists files; the function it returns does one run and
 * takes its random choices from CDamage alone, so that a seed repeats them. Changed data reaches
 * the client's own archive either through Receive, which may refuse it, or straight through Write,
 * as if it had been stored before. The result of a run says whether the file got into use.
 */
#include <gtest/gtest.h>
#include <stdlib.h>

#include <algorithm>
#include <cstring>
#include <filesystem>

#include "Base/ExeFile.h"
#include "Base/Math.h"
#include "Base/Path.h"
#include "Base/Prop.h"
#include "Base/Riff.h"
#include "Base/Time.h"
#include "Damage.h"
#include "Download/DnBloat.h"
#include "Frame/Controls/CtlBtn.h"
#include "Frame/Controls/CtlDropList.h"
#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlSlider.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/FramePicture.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Graphics/Picture.h"
#include "Interface/Hands.h"
#include "MapFrame.h"
#include "Pack/People/People.h"
#include "Platform/PlatAudio.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatTime.h"
#include "Sound/SndMain.h"
#include "Text/ConstFile.h"
#include "World.h"

namespace {

// The same step as in DrawMap, which moves the context clock on by 50 for a frame: 0.05 s are 50
// ms.
constexpr f32 FRAME_SECONDS = 0.05f;
constexpr Coord2u DIMS = {96, 54};
// With an id of its own, a damaged file leaves the original readable for the next run.
constexpr u32 FILE_DAMAGED = 900'000;  // the world has none of this id

// The packed world, and before it an archive of the client's own that takes what is damaged.
class CWorld {
public:
    explicit CWorld(u32 soundDevice = SND_DEVICE_MUTE) {
        char16_t path[PATH_CHARS];
        PathGetProgramDir(path, PATH_CHARS);
        PathJoin(path, path, u"Qz.snapshot", PATH_CHARS);
        m_world = FileOpenArchive(path, FILE_OPEN_READ | FILE_OPEN_SHARED_READ);
        std::string folder = testing::TempDir() + "DamageXXXXXX";
        // Replaces the six X in `folder` itself, so the path below already has the final name.
        mkdtemp(folder.data());
        m_own = FileOpenArchive(PlatPathFromNative(folder + "/Own.dat").c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE);
        std::filesystem::remove_all(folder);  // it lives as long as the process
        if (!m_world || !m_own) abort();
        FileSetAutoWrite(m_own, false);
        // The own archive comes first and the world after it. A file written here therefore hides
        // the world's file of the same id, and deleting it brings the whole one back.
        FileSetDefaultArchive(m_own);
        FileAddArchive(m_world);
        // From here on time stands still unless TimeAdvanceContextClock moves it, as DrawMap and
        // DrawModel do. With the fixed start below, a run doesn't depend on the hour at which it
        // is made.
        PropContextSet(PropContextCreate(PROP_CONTEXT_INTERACTIVE));
        TimeSetContextClock(TimeSecondsToFileTime(800'000'000), 5000);
        SndSetDeviceChoice(soundDevice);
        SndInit(1);
    }

    // Gives a copy, so the lock and the handle are already released when the caller changes the
    // bytes. A stream that can't be opened gives an empty vector, by which DamageModel knows which
    // streams a model has.
    static std::vector<u8> Read(u32 fileId, u8 stream = 0) {
        const HFile file = FileOpenArchiveId({}, fileId, stream, FILE_OPEN_READ);
        if (!file) return {};
        const std::span<const u8> data = FileLock(file);
        const std::vector<u8> copy(data.begin(), data.end());
        FileUnlock(file, data.data());
        HandleClose(file);
        return copy;
    }
    // Stores the bytes without looking at them. Tests use it for data that is taken to be in the
    // archive already, where no check of the download stands before the loader.
    static void Write(u32 fileId, u8 stream, std::span<const u8> data) {
        const HFile file = FileOpenArchiveId({}, fileId, stream, FILE_OPEN_WRITE);
        FileWrite(file, data);
        HandleClose(file);
    }
    // As a download does it. False when the file is refused.
    static bool Receive(u32 fileId, std::span<const u8> data) {
        // Stays empty when the data is to be stored as it came; otherwise its contents are stored
        // in place of the data.
        TArray<u8> replacement;
        if (!DnBloatProcess(fileId, data, &replacement)) return false;
        Write(fileId, 0, replacement.IsEmpty() ? data : replacement.Span());
        return true;
    }

    // Reads stream 0 of the world's files in full to ask `isWanted`, which is slow. The tests
    // therefore call it in their start function and keep the list.
    template <class F>
    std::vector<u32> Find(F isWanted) const {
        TArray<ArchiveStreamRecord> streams;
        ExeArchiveListStreams(FileGetExeObject(m_world), &streams);
        std::vector<u32> found;
        for (const ArchiveStreamRecord& stream : streams)
            if (!stream.stream && isWanted(Read(stream.lowestFileId))) found.push_back(stream.lowestFileId);
        // Runs pick files by index, so the order must not hang on how the archive lists its
        // streams, or the same seed could pick another file.
        std::ranges::sort(found);
        return found;
    }
    std::vector<u32> FindTypes(std::initializer_list<u32> types) const {  // EDnFileType
        return Find([&](std::span<const u8> file) { return std::ranges::count(types, DnBloatGetFileType(file)); });
    }

    // As a member it is made before the constructor's body runs, so the device exists before the
    // archives are opened and sound starts.
    const CPictureDevice m_device{DIMS, "Content"};

private:
    HArchive m_world, m_own;
};

// ---- Maps ----

Coord2f Somewhere(CDamage& damage, const Rect4f& rect) {
    // Bottom is the smaller y of a map's rectangle, as the test in UseMap has it too.
    return {damage.Between(rect.left, rect.right), damage.Between(rect.bottom, rect.top)};
}

// Three frames rather than one, so that what a frame leaves behind is used by the next.
// DrawMapFrame doesn't end its frame, so that is done here.
void DrawMap(const Coord3f& eye, const Coord3f& target) {
    for (u32 frame = 0; frame < 3; ++frame) {
        TimeAdvanceContextClock(50);
        DrawMapFrame(FRAME_SECONDS, eye, target);
        GrDeviceEndFrame({});
    }
}

// From here to somewhere: what a click and a step ask.
void WalkOnMap(CDamage& damage, MapPoint* at) {
    const Coord2f goal = Somewhere(damage, MapGetRect());
    // Heights grow towards negative z: the eye hangs 500 above the ground. At an altitude of -200
    // it is at -700, and the ray below aims at z 300, 1000 further down.
    const Coord3f eye{at->x, at->y, MapGetAltitude(*at, 0) - 500};
    Coord3f hit, normal;
    u32 plane;
    MapQueryIntersect(eye, MathNormalize(Coord3f{goal.x, goal.y, eye.z + 1000} - eye), &hit, &plane);
    f32 altitude, seen = 1;
    MapQueryAltitude({goal.x, goal.y, plane}, 100, &altitude, &normal);
    MapQueryLineOfSight(eye, {goal.x, goal.y, altitude - 50}, MAP_SIGHT_TERRAIN | 0xC, &seen);
    MapGetSurface({goal.x, goal.y, plane});

    PathPoint points[32];
    // The same click is tried twice: at the random goal on plane 0, then at the point and plane
    // that the ray gave.
    const MapPoint goals[] = {{goal.x, goal.y, 0}, {hit.x, hit.y, plane}};
    for (const MapPoint& to : goals) {
        // A count of 0 means that no way was found; then `at` stays, and the next search begins at
        // the old place.
        const u32 count = MapFindPath(*at, to, 10'000, points);
        for (const PathPoint& point : std::span(points, count))
            MapGetAltitude({point.x, point.y, point.map}, 0);
        // The walk goes on from the end of the path, with its plane. Later steps thus start on
        // planes that the damaged map itself named.
        if (count) *at = {points[count - 1].x, points[count - 1].y, points[count - 1].map};
    }
    MapFindPathAlongDirection(*at, goal - Coord2f{at->x, at->y}, 0, points);
}

// Opens FILE_MAP, looks at it from three places and takes four steps at each, twelve in all. A map
// that couldn't be loaded is replaced by the default one; that one is drawn and walked on as well,
// but the result is then false.
bool UseMap(CDamage& damage) {
    MapOpenOrCreate(ConstFileName(FILE_MAP));
    const bool isMap = !MapIsDefault();
    const Rect4f rect = MapGetRect();
    const MapStartPoint* const start = MapGetStartPoint(0, 0);
    MapPoint at{start ? start->x : 0, start ? start->y : 0, 0};
    // Written as a negation for the sake of NaN: its comparisons are all false, so a start point
    // of NaN also moves to the middle. Asking whether it lies outside would let it through.
    if (!(at.x >= rect.left && at.x <= rect.right && at.y >= rect.bottom && at.y <= rect.top))
        at = {(rect.left + rect.right) / 2, (rect.bottom + rect.top) / 2, 0};
    for (u32 place = 0; place < 3; ++place) {
        const f32 altitude = MapGetAltitude(at, 0);
        const Coord2f away{damage.Between(-900, 900), damage.Between(-900, 900)};
        // The eye is 50 to 1500 above the ground and up to 900 to the side on either axis, looking
        // at a point 80 above `at`.
        DrawMap({at.x + away.x, at.y + away.y, altitude - damage.Between(50, 1500)}, {at.x, at.y, altitude - 80});
        for (u32 step = 0; step < 4; ++step)
            WalkOnMap(damage, &at);
    }
    // The next run writes another FILE_MAP and opens it anew, so this one has to go first.
    MapDestroy();
    return isMap;
}

}  // namespace

TEST(DamageDeathTest, MapsThatCome) {
    DamageTry(4, [] {
        // Static, so that the function returned below can use them without a capture after the
        // start function has ended.
        static const CWorld s_world;
        static const std::vector<u8> s_map = CWorld::Read(FILE_MAP);
        return [](CDamage& damage) { return CWorld::Receive(FILE_MAP, damage.Change(s_map)) && UseMap(damage); };
    });
}

TEST(DamageDeathTest, MapsThatAreKept) {
    DamageTry(20, [] {
        static const CWorld s_world;
        // Stream 1 holds the map in the form in which MapDataLoad takes it. Changing it leaves out
        // the processing that Receive does on stream 0.
        static const std::vector<u8> s_map = CWorld::Read(FILE_MAP, 1);
        CWorld::Write(FILE_MAP, 0, std::span<const u8>({1}));  // so that it can't be made anew
        return [](CDamage& damage) {
            CWorld::Write(FILE_MAP, 1, damage.Change(s_map));
            return UseMap(damage);
        };
    });
}

// Textures of the ground, models, sounds: the map is whole.
TEST(DamageDeathTest, FilesOfMaps) {
    DamageTry(20, [] {
        static const CWorld s_world;
        static std::vector<u32> s_files = s_world.Find([](std::span<const u8>) { return true; });
        // Leaves the ids strictly between FILE_MAP and FILE_PICTURES; the map itself has tests of
        // its own.
        std::erase_if(s_files, [](u32 fileId) { return fileId <= FILE_MAP || fileId >= FILE_PICTURES; });
        return [](CDamage& damage) {
            const u32 fileId = s_files[damage.Below(static_cast<u32>(s_files.size()))];
            if (!CWorld::Receive(fileId, damage.Change(CWorld::Read(fileId)))) return false;
            // The result says only that the map is whole, which it is here in any case, so it
            // isn't passed on. What counts is that the file was received.
            UseMap(damage);
            // Uncovers the world's own file of this id. Without this the damage of earlier runs
            // would add up, and a seed would no longer tell what a run used.
            FileDeleteId({}, fileId);
            return true;
        };
    });
}

// ---- Models ----

namespace {

// Looks down at the model from a corner: a distance of 300 puts the eye at (300, -300, -175).
// Steps of 0, 0.1 and 1.5 seconds try standing still, a usual frame and a long jump of the
// animation.
void DrawModel(HModel model, HModel other, f32 distance) {
    constexpr Coord3f TARGET{0, 0, -50};
    const Coord3f eye{distance, -distance, -100 - distance / 4};
    PictureLookFrom(eye, TARGET, 0.9f);
    ModelSetView(eye, MathNormalize(TARGET - eye));
    ModelList list;
    for (const f32 seconds : {0.0f, 0.1f, 1.5f}) {
        TimeAdvanceContextClock(50);
        ModelUpdate(seconds);
        // ModelAnimate adds to the list, so it is emptied for each frame and holds only what this
        // one shows.
        list.Truncate(0);
        ModelAnimate(model, seconds, &list, 0);
        ModelAnimate(other, seconds, &list, 0);
        GrModelsSetFrustum(list.Span());
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0);
        GrDeviceRender({}, list.Span(), 0);
        GrDeviceEndFrame({});
    }
}

// Asks what the mouse and the camera ask of a model. The answers are dropped; only the calls
// matter. The ray starts at (500, 500) and runs diagonally through the model's axis, 50 above its
// origin.
void ClickModel(HModel model) {
    f32 distance = 10'000, height;
    u32 layer;
    ModelIntersectRay(model, {500, 500, -50}, MathNormalize(Coord3f{-1, -1, 0}), 0, &distance, &layer);
    // From here `layer` only counts; what the ray put into it is no longer needed.
    for (layer = 1; layer < 4; ++layer)
        ModelGetHeight(model, {1, 1, -500}, layer, 10, &height);
    Coord3f focus;
    f32 radius, top, bottom;
    ModelGetFocusPoint(model, 0, &focus, &radius);
    ModelGetExtents(model, 0, &radius, &top, &bottom);
}

// A model file of the world under an id of its own, changed as it travels or as it is kept. False: refused.
bool DamageModel(CDamage& damage, u32 fileId) {
    if (damage.Below(2)) return CWorld::Receive(FILE_DAMAGED, damage.Change(CWorld::Read(fileId)));
    // Below(4) is 0 in one case of four. Over all runs, half change the file as it travels, three
    // eighths the expanded stream and one eighth the collision stream.
    const u8 damaged = damage.Below(4) ? MODEL_STREAM_EXPANDED : MODEL_STREAM_COLLISION;
    // The other streams are copied whole, so that the loader gets past them to the damaged one.
    // Streams that the model lacks are left out.
    for (const u8 stream : {MODEL_STREAM_STORED, MODEL_STREAM_EXPANDED, MODEL_STREAM_COLLISION}) {
        const std::vector<u8> data = CWorld::Read(fileId, stream);
        if (!data.empty()) CWorld::Write(FILE_DAMAGED, stream, stream == damaged ? damage.Change(data) : data);
    }
    return true;
}

bool UseModel(CDamage& damage, HModel model, std::span<const u32> models) {  // closes it
    const HModel other =
        ModelCreate(ConstFileName(models[damage.Below(static_cast<u32>(models.size()))]), {100, 0, 0}, 0);
    // Asked before anything else is done with the model, since this is the result of the run. A
    // model that didn't load still goes through the calls below.
    const bool isLoaded = ModelIsLoaded(model);
    DrawModel(model, other, 300);
    ClickModel(model);

    TArray<u32> points, sequences;
    ModelGetActionPointIds(model, &points);
    // Hangs the second model on a random action point, so that the damaged skeleton also has to
    // carry something. Without points there is nothing to link to.
    if (points.Count()) ModelLink(model, points[damage.Below(points.Count())], other, 0);
    ModelGetSequenceIds(model, &sequences);
    // Up to three random sequences, the same one possibly more than once: the first is played
    // once, the others without that flag. A model without sequences skips the loop.
    for (u32 i = 0; i < 3 && sequences.Count(); ++i) {
        ModelPlaySequence(model, sequences[damage.Below(sequences.Count())], i ? 0u : MODEL_PLAY_ONCE);
        DrawModel(model, other, 200);
    }
    const HGrTexture white = GrBuildColorTexture(0xFFFFFFFF);
    ModelSetTexture(model, 0, white);
    ModelSetMaterialMode(model, MODEL_MATERIAL_SOURCE);
    ModelAddEffect(model, 8);
    ModelSetOpacity(model, 128);
    DrawModel(model, other, 4000);  // so far away that a picture may stand in for it
    ModelSetMaterialMode(model, MODEL_MATERIAL_NORMAL);
    ModelSetScale(model, 2);
    DrawModel(model, other, 100);
    HandleClose(white);
    // Having points doesn't prove that the link was made or still holds, so the other model is
    // asked for its link point first.
    if (points.Count() && ModelGetLinkPoint(other)) ModelUnlink(model, ModelGetLinkPoint(other), other);
    HandleClose(other);
    HandleClose(model);
    return isLoaded;
}

}  // namespace

TEST(DamageDeathTest, Models) {
    DamageTry(300, [] {
        static const CWorld s_world;
        static const std::vector<u32> s_models = s_world.FindTypes({DN_FILE_MODEL, DN_FILE_PORTRAIT_MODEL});
        ModelEffectsStartup(FILE_MODEL_EFFECTS, nullptr);
        return [](CDamage& damage) {
            if (!DamageModel(damage, s_models[damage.Below(static_cast<u32>(s_models.size()))])) return false;
            const HModel model = ModelCreate(ConstFileName(FILE_DAMAGED), {}, MODEL_CREATE_SHOW_AT_ONCE);
            const bool isUsed = UseModel(damage, model, s_models);
            // DamageModel writes either stream 0 alone or up to three streams. Left in place, a
            // stream of this model would be mixed with those of the next.
            FileDeleteId({}, FILE_DAMAGED);
            return isUsed;
        };
    });
}

// They are put together of several files.
TEST(DamageDeathTest, People) {
    DamageTry(200, [] {
        static const CWorld s_world;
        ModelEffectsStartup(FILE_MODEL_EFFECTS, nullptr);
        return [](CDamage& damage) {
            const u32 sex = damage.Below(2);
            u32 files[] = {GetSkeletonModel(sex), GetFaceModel(sex, 0), GetHairModel(sex, 0),
                           GetBodyModel(sex, 0),  GetBodyModel(sex, 1), GetArmorModel(sex, 0, damage.Below(5))};
            // A reference into the array: DamageModel still reads the original id through it, and
            // then the entry is pointed at the damaged copy.
            u32& damaged = files[damage.Below(arrsize(files))];
            if (!DamageModel(damage, damaged)) return false;
            damaged = FILE_DAMAGED;
            const HModel model = ModelCreateFromSkeleton(ConstFileName(files[0]), {}, MODEL_CREATE_SHOW_AT_ONCE);
            // Entry 0 is the skeleton that the model was created from; the other five are the
            // geometry put on it.
            ModelSetGeometryFileIds(model, std::span(files).subspan(1));
            const bool isUsed = UseModel(damage, model, {{FILE_BOAR, FILE_ROCK}});
            FileDeleteId({}, FILE_DAMAGED);
            return isUsed;
        };
    });
}

// ---- Pictures ----

TEST(DamageDeathTest, Pictures) {
    DamageTry(400, [] {
        static const CWorld s_world;
        static const std::vector<u32> s_pictures = s_world.FindTypes({DN_FILE_TEXTURE, DN_FILE_TERRAIN_TEXTURE});
        static const std::vector<u8> s_cube = CWorld::Read(FILE_ENVIRONMENT_CUBE);
        return [](CDamage& damage) {
            // One run in 20 takes the cube, which is read by its own id and goes through another
            // loader than the flat textures.
            const bool isCube = !damage.Below(20);
            const std::vector<u8> changed = damage.Change(
                isCube ? s_cube : CWorld::Read(s_pictures[damage.Below(static_cast<u32>(s_pictures.size()))]));
            // Half of the pictures skip the check on receipt, so that the loader also meets what
            // Receive would refuse.
            if (!damage.Below(2))
                CWorld::Write(FILE_DAMAGED, 0, changed);
            else if (!CWorld::Receive(FILE_DAMAGED, changed))
                return false;
            if (isCube) {
                HandleClose(GrTextureCubeCreateFromFile(ConstFileName(FILE_DAMAGED), 0));
                return true;
            }
            const HGrTexture texture = GrTextureCreateFromFile(ConstFileName(FILE_DAMAGED),
                                                               damage.Below(2) ? GR_TEXTURE_ENABLE_MODIFICATION : 0u);
            const u32 op = GR_TEXOP_BLEND;
            const HGrMaterial material = GrMaterialCreate(1, &texture, &op, nullptr, nullptr, nullptr, 0, 0);
            // The quad is as large as the 96 by 54 device, and the projection below has the same
            // size, so the picture fills the whole image.
            const HGrModel model = GrBuildQuadModel({0, 0, 96, 54}, 0, GR_TEXTURE_MODE_PICTURE, material);
            GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
            GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
            GrTransformOrtho(GR_TRANSFORM_PROJECTION, {0, 0, f32(DIMS.x), f32(DIMS.y)}, 100);
            for (u32 frame = 0; frame < 4; ++frame) {
                GrModelSetFrustum(model);
                GrDeviceRender({}, {&model, 1}, 0);
                GrDeviceEndFrame({});
            }
            HandleClose(model);
            HandleClose(material);
            HandleClose(texture);
            FileDeleteId({}, FILE_DAMAGED);
            return true;
        };
    });
}

// ---- Sounds ----

static bool IsSound(std::span<const u8> file) {
    // The size is asked first, so that memcmp doesn't read beyond a short file. Exactly three
    // bytes aren't enough: "AMP" needs at least one byte behind it.
    return RiffGetType(file) == RIFF_TYPE_SOUND || (file.size() > 3 && !std::memcmp(file.data(), "AMP", 3));
}

TEST(DamageDeathTest, Sounds) {
    DamageTry(60, [] {
        constexpr u32 RATE = 44100;
        // Has to come before the world, whose constructor already starts the sound.
        PlatAudioSetLoopback(RATE);
        static const CWorld s_world(SND_DEVICE_OPENAL);
        static const std::vector<u32> s_sounds = s_world.Find(IsSound);
        return [](CDamage& damage) {
            CWorld::Write(FILE_DAMAGED, 0,
                          damage.Change(CWorld::Read(s_sounds[damage.Below(static_cast<u32>(s_sounds.size()))])));
            // May be null when the damaged file gives no sound; the updates run all the same, and
            // only the closing asks for it.
            const HSound sound =
                SndPlayAt(ConstFileName(FILE_DAMAGED), damage.Below(2) ? SND_FLAG_LOOPING : 0u, {}, 500);
            for (u32 i = 0; i < 20; ++i) {
                // 44100 / 100 * 2 = 882 values, 10 ms in two channels. Twenty rounds render 0.2
                // seconds.
                f32 samples[RATE / 100 * 2];
                SndUpdate();
                PlatAudioRender(samples);
                PlatSleep(1);
            }
            if (sound) HandleClose(sound);
            SndStopAll(0);
            SndUpdate();
            FileDeleteId({}, FILE_DAMAGED);
            return true;
        };
    });
}

// ---- Forms ----

namespace {

// One form of the world, [UiRoot] to the empty line behind it, under a name of its own.
std::u16string TakeForm(CDamage& damage, const std::u16string& forms, const std::u16string& name) {
    std::vector<std::size_t> starts;
    // Only a bracket at the beginning of a line opens a form; the position kept is that of the
    // bracket, one behind the line break.
    for (std::size_t at = forms.find(u"\n["); at != forms.npos; at = forms.find(u"\n[", at + 1))
        starts.push_back(at + 1);
    const std::size_t start = starts[damage.Below(static_cast<u32>(starts.size()))];
    const std::size_t keys = forms.find(u']', start);
    // The + 1 keeps the line break before the next header. Behind the last form find gives npos;
    // the count is then huge, and substr cuts it at the end of the text.
    return u"\uFEFF[" + name + forms.substr(keys, forms.find(u"\n[", keys) - keys + 1);
}

// Takes from each line after the header what stands before " =": "Name = 5" gives "Name". In a
// line without it the search runs on into a later line or to npos, and `equals < end` drops that.
std::vector<std::u16string> GetControls(const std::u16string& form) {
    std::vector<std::u16string> names;
    for (std::size_t at = form.find(u'\n'), end; at != form.npos; at = end) {
        end = form.find(u'\n', ++at);
        const std::size_t equals = form.find(u" =", at);
        if (equals < end) names.push_back(form.substr(at, equals - at));
    }
    return names;
}

// The code also picks the kind, going round the six of the table: 0 and 6 are buttons, 1 is a
// text. RANGE is static because the table keeps its address beyond this call.
void AddControl(FrameId parentId, i32 code, const char16_t* name) {
    static constexpr CtlSliderRange RANGE{1, 100};
    static const struct {
        FrameMsgProc proc;
        FrameParam param;
    } KINDS[] = {{CtlBtnProc, u"Button"}, {CtlTextProc, u"Some words of text"},
                 {CtlEditProc, {}},       {CtlDropListProc, u"One\0Two\0"},
                 {CtlSliderProc, &RANGE}, {CtlTextMlProc, u"Words over several lines, more or less"}};
    const auto& kind = KINDS[static_cast<u32>(code) % std::size(KINDS)];
    FrameCreate(parentId, FRAME_STYLE_TABSTOP, code, kind.proc, kind.param, name);
}

}  // namespace

TEST(DamageDeathTest, Forms) {
    DamageTry(150, [] {
        static const CWorld s_world;
        WorldRegisterFonts();
        static CFramePicture s_picture({640, 480}, "Content");
        static const std::vector<u8> s_file = CWorld::Read(FILE_FORMS);
        static const std::u16string s_forms(reinterpret_cast<const char16_t*>(s_file.data()), s_file.size() / 2);
        return [](CDamage& damage) {
            // Numbers the names, so that a window can't get a form which an earlier run of this
            // process has loaded.
            static u32 s_number;
            const std::u16string name = u"Form" + PlatFromUtf8(std::to_string(s_number++));
            const std::u16string form = TakeForm(damage, s_forms, name);
            const u8* const bytes = reinterpret_cast<const u8*>(form.data());
            CWorld::Write(FILE_DAMAGED, 0, damage.Change({bytes, 2 * form.size()}));
            FrameLoadForms(ConstFileName(FILE_DAMAGED));

            const FrameId window = s_picture.Add(FRAME_ROOT, {20, 20, 600, 460}, {});
            i32 code = 0;
            // The names come from the form before it was changed, so the controls are those that
            // the whole form would place.
            for (const std::u16string& control : GetControls(form))
                AddControl(window, code++, control.c_str());
            FrameSetForm(window, name.c_str());
            for (u32 click = 0; click < 6; ++click) {
                s_picture.Tick();
                const Coord2f at{damage.Between(0, 640), damage.Between(0, 480)};
                // Half of the time the mouse is let go where it was pressed, a click; otherwise it
                // is dragged to a second random point.
                DragMouse(at, damage.Below(2) ? at : Coord2f{damage.Between(0, 640), damage.Between(0, 480)});
            }
            FrameDestroy(window);
            FileDeleteId({}, FILE_DAMAGED);
            return true;
        };
    });
}
