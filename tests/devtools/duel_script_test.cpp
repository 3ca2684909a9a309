// Runs without a player: each saves its pictures and ends the program.
#include "devtools/duel_script.h"

#include "battle/battle_screen.h"

namespace kelbrin {
namespace {

class ScriptedRun : public Battle {
 protected:
  ScriptedRun() { std::filesystem::current_path(user_files().root()); }
  ~ScriptedRun() override { std::filesystem::current_path(before); }
  const std::filesystem::path before = std::filesystem::current_path();
};

TEST_F(ScriptedRun, every_switch_leads_to_a_picture) {
  const std::vector<std::string> runs[] = {
      {"--shot=a.png", "--duel-win"},
      {"--shot=a.png", "--duel-break=28", "--duel-fly=0.6"},
      {"--shot=a.png", "--duel-boom"},
      {"--shot=a.png", "--duel-drive=0,-1/1,0", "--duel-aim=50,0", "--duel-effect=boost"},
      {"--shot=a.png", "--duel-fire", "--duel-sweep=40,40"},
      {"--shot=a.png", "--duel-fps=0.5", "--duel-burn=fire:2:2:5"},
      {"--duel-nuke=a.png"}};
  for (const std::vector<std::string>& run : runs) {
    SCOPED_TRACE(run.back());
    duel = nullptr;
    app.reset();
    open(180, 80, run);
    duel->add<DuelScript>(*duel);
    if (run.back().starts_with("--duel-burn")) EXPECT_GT(duel->fx().burn.burning(), 5);
    int frames = 0;
    while (app->frame(0.05) && frames < 1000) ++frames;
    EXPECT_LT(frames, 1000);
    EXPECT_GT(frames, 20);
    const char* picture = run[0].starts_with("--shot") ? "a.png" : "a_5.png";
    EXPECT_TRUE(std::filesystem::remove(picture));
    if (run.size() > 1 && run[1].starts_with("--duel-break")) {
      EXPECT_GT(duel->sim().buildings[28].stage, 0) << "the shell has hit";
    }
  }
}

}  // namespace
}  // namespace kelbrin
