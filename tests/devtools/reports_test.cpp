// Reports to a host that refuses, stalls, answers nonsense and comes back.
#include "core/json.h"
#include "dev_app.h"
#include "devtools/mark_reports.h"
#include "mark_host.h"
#include "wait.h"

namespace kelbrin {
namespace {

using Outcome = MarkReports::Outcome;

class ReportsTest : public DevApp {
 protected:
  template <class T>
  T wait(const Answer<T>& answer) {
    EXPECT_TRUE(until([&] { return answer.given(); }));
    return answer.given() ? *answer.peek() : T{};
  }
  bool until(const std::function<bool()>& condition) {
    return wait_until(condition, [this] { host.poll(), frames(1); });
  }
  Outcome report(const char* body) { return wait(MarkReports::get().send(host.url, body)); }
  std::vector<std::string> waiting() const { return user_files().list(MarkReports::QUEUE_DIR); }

  MarkHost host;
};

TEST_F(ReportsTest, what_is_refused_waits_and_goes_first_the_next_time) {
  const std::string nonsense[] = {MarkHost::status(500), MarkHost::status(401),
                                  "HTTP/1.1 302 X\r\nLocation: /other\r\nContent-Length: 0\r\n\r\n",
                                  "no such thing\r\n\r\n", std::string("\0\xff", 2)};
  size_t refused = 0;
  for (const std::string& answer : nonsense) {
    host.answer = answer;
    EXPECT_EQ(report(("\"" + std::to_string(refused) + "\"").c_str()), Outcome::QUEUED) << answer;
    EXPECT_EQ(MarkReports::waiting(), ++refused);
  }
  host.answer = MarkHost::status(200);
  host.bodies.clear();
  EXPECT_EQ(report("\"last\""), Outcome::SENT);
  EXPECT_EQ(host.bodies,
            (std::vector<std::string>{"\"0\"", "\"1\"", "\"2\"", "\"3\"", "\"4\"", "\"last\""}));
  EXPECT_TRUE(waiting().empty());
  EXPECT_EQ(host.heads.back().find("X-Kelbrin"), std::string::npos);
}

TEST_F(ReportsTest, a_second_report_waits_while_the_host_stalls) {
  host.answer.clear();
  const auto first = MarkReports::get().send(host.url, "1");
  const auto second = MarkReports::get().send(host.url, "2");
  ASSERT_TRUE(until([&] { return host.stalled() == 1; }));
  frames(30);
  EXPECT_EQ(host.stalled(), 1u);
  EXPECT_FALSE(first.given());
  host.answer = MarkHost::status(200);
  EXPECT_EQ(wait(first), Outcome::SENT);
  EXPECT_EQ(wait(second), Outcome::SENT);
  EXPECT_EQ(host.bodies, (std::vector<std::string>{"1", "2"}));
}

TEST_F(ReportsTest, without_room_on_the_disk_the_loss_is_told) {
  const std::string own = user_files().root();
  set_file_roots(TEST_ASSETS, "/dev/null");
  host.answer = MarkHost::status(500);
  EXPECT_EQ(report("1"), Outcome::LOST);
  set_file_roots(TEST_ASSETS, own);
  EXPECT_EQ(wait(MarkReports::get().send("", "2")), Outcome::QUEUED);
}

// The way of a tester: marks on the map, notes, and a host that is away at first.
TEST_F(ReportsTest, marks_travel_with_a_picture_of_the_screen) {
  set_command_line(CommandLine({"--mark-host=" + host.url + "/"}));
  auto* panel = root().add<IsoV2MarkPanel>();
  set_command_line({});
  frames();
  press("Отправить");
  EXPECT_EQ(host.bodies.size(), 0u);
  const Vec2 middle = tree().view_size() / 2;
  tree().input().button(middle, true), frames(1);
  tree().input().button(middle, false), frames(2);
  ASSERT_EQ(panel->marks_count(), 1u);
  tree().input().type("  высокая трава у дороги и ещё что-то "), frames(1);
  save("mark_panel");
  host.answer = MarkHost::status(503);
  press("Отправить");
  ASSERT_TRUE(until([&] { return panel->marks_count() == 0; }));
  EXPECT_EQ(MarkReports::waiting(), 1u);

  host.answer = MarkHost::status(200);
  press("Закрыть");
  EXPECT_FALSE(FieldCamera::tap_hook);
  host.bodies.clear();
  EXPECT_TRUE(wait(MarkReports::get().flush(host.url)));
  ASSERT_EQ(host.bodies.size(), 1u);
  const View<> body = *parse_json_dict(host.bodies[0]);
  const View<> mark = body.dict("report").list("marks")[0].dict(), info = mark.dict("info");
  EXPECT_EQ(mark.text("note"), "высокая трава у дороги и ещё что-то");
  EXPECT_EQ(info.list("cell").size(), 2u);
  EXPECT_TRUE(body.view("jpg").starts_with("/9j/"));
}

TEST_F(ReportsTest, the_sheet_sends_the_shown_tab_without_itself_in_the_picture) {
  DevSheet& sheet = open_sheet("item");
  sheet.items().pick(tree().camera_transform().inverse() * Vec2{360, 300});
  frames();
  press("Отправить вкладку");
  press("Отправить");
  ASSERT_TRUE(until([&] { return MarkReports::waiting() == 1; })) << "this build has no host";
  const View<> report =
      parse_json_dict(*user_files().read("marks/" + waiting()[0]))->dict("report");
  EXPECT_EQ(report.text("tab"), "item");
  EXPECT_EQ(report.list("marks")[0].dict().text("note"), "Настройка");
  EXPECT_EQ(report.dict("tune").size(), 2u);
}

}  // namespace
}  // namespace kelbrin
