// The chat page of a player on a real server, with another player at the other end.
#include "core/text.h"
#include "kit/chat_row.h"
#include "kit/lists.h"
#include "kit/page_body.h"
#include "kit/selectors.h"
#include "online/chat_ids.h"
#include "online_page_test.h"
#include "pages/admin_player_card.h"
#include "pages/chat_log.h"
#include "pages/say_bar.h"
#include "screen_keyboard.h"
#include "server/relay.h"

namespace kelbrin {
namespace {

class Chat : public OnlinePageTest {
 protected:
  void show(const View<>& with = {}) { OnlinePageTest::show("screen.chat", with); }
  SayBar& bar() { return *window->all_below<SayBar>().front(); }
  void say(const std::string& text) {
    bar().field()->text(text);
    press_control(bar().find<Button>("Send"));
  }
  // The row of the newest bubble with that text.
  ChatRow* line(std::string_view text) {
    ChatRow* found = nullptr;
    for (ChatRow* row : window->all_below<ChatRow>()) {
      for (Label* label : row->bubble()->all_below<Label>()) {
        if (row->seen() && label->text().shown() == text) found = row;
      }
    }
    return found;
  }
};

Dict message(int id, const std::string& from, const std::string& name, const std::string& text,
             double at) {
  return {{"id", id}, {"from", from}, {"name", name}, {"text", text}, {"at", at}};
}

TEST_F(Chat, pictures) {
  state.own_dict("profile").set("name", "Kestrel");
  const std::string me = net().my_id(), boar = other->my_id();
  const double now = clock().unix_time();
  const Views<> world{
      message(1, "a", "[WLF] Boar", "Fort at the river is back. Level 24, who brings artillery?",
              now - 90'000),
      message(2, "b", "Vega", "My guns are home in 5 minutes", now - 89'990),
      message(3, me, "Kestrel", "I take 400 tanks. Start the rally when Vega is ready", now - 900),
      message(4, "c", "[STL] Granite",
              "@Kestrel good, wait for my call. Everybody else: keep your shields up tonight, "
              "somebody is raiding north of the ore fields",
              now - 880),
      message(5, "d", "Достопримечательность", "Превысокомногорассмотрительствующий ТАНК 🔥🚀",
              now - 60),
      message(6, me, "Kestrel", "👍", now - 10)};
  const std::string dm = ChatIds::dm_id(me, boar);
  const Views<> members{Dict{{"id", me}}, Dict{{"id", boar}}, Dict{{"id", "x"}}};
  const View<> chats{
      {dm, Dict{{"c", dm}, {"msgs", List{message(1, boar, "Boar", "Are you there?", now - 50)}}}},
      {"group:1", Dict{{"c", "group:1"},
                       {"title", "Night watch"},
                       {"owner", me},
                       {"members", members},
                       {"msgs", List()}}}};

  const struct {
    const char* name;
    const char* tab;
    std::function<void()> taps = [] {};
  } cases[] = {
      {"chat_world", "world"},
      {"chat_emoji", "world", [this] { bar().show_emoji(true); }},
      {"chat_locked", "alliance"},
      {"chat_talks", "private"},
      {"chat_talk", "private", [this] { press_row("Boar"); }},
      {"chat_group", "private",
       [this] {
         press_row("Night watch");
         press_control(window->find<Button>("Dots"));
       }},
      {"chat_picking", "private",
       [this] {
         window->all_below<Segmented>().front()->select("group");
         frames();
         press_control(window->all_below<ContentButton>().front());
         press_row("Boar");
       }},
  };
  save("chat_empty", "screen.chat");
  for (const auto& test : cases) {
    save(test.name, "screen.chat", {{"tab", test.tab}}, [&] {
      // The server's answer to the opening page comes first.
      bool answered = false;
      Chats& chat = net().chat;
      chat.chats_changed.once(*window, [&answered] { answered = true; });
      ASSERT_TRUE(run([&answered] { return answered; }));
      chat.world_chat = world;
      chat.chats = EditMap<Wire::Channel>(chats.deep_copy());
      chat.world_chat_changed();
      chat.chats_changed();
      frames();
      test.taps();
    });
  }
}

TEST_F(Chat, two_players_talk) {
  show();
  say("  Who helps at the fort? ");
  EXPECT_EQ(bar().field()->text(), "");
  ASSERT_TRUE(run([this] { return other->chat.world_chat.size() == 1; }));
  EXPECT_EQ(other->chat.world_chat[0].text("text"), "Who helps at the fort?");
  other->chat.world_chat_send("@Kestrel I do");
  ASSERT_TRUE(run([this] { return line("@Kestrel I do") != nullptr; }));
  EXPECT_TRUE(line("Who helps at the fort?"));

  // A message names its author, once; his face opens a chat for two.
  press_control(line("@Kestrel I do")->bubble());
  press_control(line("@Kestrel I do")->bubble());
  EXPECT_EQ(bar().field()->text(), "@Boar ");
  bar().field()->text("");
  press_control(line("@Kestrel I do")->face());
  EXPECT_TRUE(reads("Only the two of you see it."));
  say("Thank you");
  const std::string dm = net().chat.chat_dm_id(other->my_id());
  ASSERT_TRUE(run([&] { return other->chat.chats.has(dm); }));
  other->chat.chat_say(dm, "Attack");
  ASSERT_TRUE(run([this] { return line("Attack") != nullptr; }));
  EXPECT_EQ(net().chat.chat_unread(dm), 0) << "it is on show";

  // Back to where it was opened from, then out.
  EXPECT_TRUE(window->page()->as<Page>()->go_back());
  frames();
  EXPECT_TRUE(line("@Kestrel I do"));
  EXPECT_FALSE(window->page()->as<Page>()->go_back());
}

TEST_F(Chat, a_new_group_opens_by_itself) {
  show({{"tab", "private"}});
  press("Group");
  press_row("New group");
  press_control(bar().find<Button>("Send"));
  EXPECT_EQ(notice, "Pick at least one player");
  press_row("Boar");
  EXPECT_TRUE(reads("Picked: 1"));
  say("Night watch");
  ASSERT_TRUE(run([this] { return reads("Every member of the group reads it."); }));
  EXPECT_TRUE(reads("Night watch"));

  // A name is shorter than what is half typed.
  const std::string draft(100, 'x');
  bar().field()->insert(draft);
  press_control(window->find<Button>("Dots"));
  press("Rename");
  EXPECT_EQ(bar().field()->text(), "Night watch");
  bar().field()->insert(draft);
  const std::string name = bar().field()->text();
  say(name);
  ASSERT_TRUE(run([&] { return reads(name + "\n"); })) << written();
  EXPECT_EQ(bar().field()->text(), draft);
  press_control(window->find<Button>("Dots"));
  press("Leave");
  press("Leave");
  ASSERT_TRUE(run([] { return net().chat.chats.empty(); }));
  EXPECT_TRUE(reads("New group"));

  // Somebody else's group is only listed.
  other->chat.chat_group_new("Trap", List{net().my_id()});
  ASSERT_TRUE(run([this] { return reads("Trap"); }));
  EXPECT_TRUE(reads("New group"));
}

TEST_F(Chat, what_is_written_stays_above_the_keyboard) {
  const ScreenKeyboard phone(1560, 620);
  show();
  List lines;
  for (int i = 1; i <= 30; ++i) lines.add(message(i, "a", "Boar", "Line " + std::to_string(i), i));
  net().chat.world_chat = lines;
  net().chat.world_chat_changed();
  frames();
  bar().show_emoji(true);
  frames();
  press_control(bar().field());
  EXPECT_FALSE(bar().shows_emoji()) << "the keyboard takes its place";
  const double above = 1560 - 620;
  EXPECT_LE(bar().view_rect().bottom(), above);
  EXPECT_GT(bar().view_rect().bottom(), above - 60);
  const Rect newest = line("Line 30")->view_rect();
  EXPECT_LE(newest.bottom(), bar().view_rect().y);
  EXPECT_GT(newest.bottom(), bar().view_rect().y - 80);
  // A tap beside the bar's field keeps it up, so that several lines can follow each other.
  say("On my way");
  ASSERT_TRUE(run([this] { return line("On my way") != nullptr; }));
  EXPECT_LE(line("On my way")->view_rect().bottom(), bar().view_rect().y);
}

// A phone held wide: four messages and the field are all that its keyboard leaves.
TEST_F(Chat, low_views_keep_messages_in_view_while_somebody_types) {
  for (const Vec2 view : {Vec2{1560, 720}, {960, 720}, {720, 720}}) {
    SCOPED_TRACE(view.x);
    const ScreenKeyboard phone(720, 380);
    app->resize(int(view.x), int(view.y));
    show({{"tab", "world"}});
    List lines;
    for (int i = 1; i <= 30; ++i)
      lines.add(message(i, "a", "Boar", "Line " + std::to_string(i), i));
    net().chat.world_chat = lines;
    net().chat.world_chat_changed();
    frames();
    const auto in_view = [&] {
      const double top = window->view_rect().y, below = bar().view_rect().y;
      return std::ranges::count_if(window->all_below<ChatRow>(), [&](const ChatRow* row) {
        const Rect rect = row->shown_rect();
        return rect.h >= row->size().y - 1 && rect.y >= top && rect.bottom() <= below;
      });
    };
    EXPECT_GE(in_view(), 7);
    press_control(bar().field());
    app->frame(1.0 / 60);
    keep_picture(app->picture(), "pages/chat_typing_" + std::to_string(int(view.x)));
    EXPECT_LE(bar().view_rect().bottom(), 340);
    EXPECT_GE(in_view(), 4);
    bar().field()->drop_focus();
    frames();
    bar().show_emoji(true);
    frames();
    EXPECT_GE(in_view(), 4);
    bar().show_emoji(false);
  }
}

TEST_F(Chat, low_views_show_whom_a_search_finds_beside_the_keyboard) {
  for (int i = 1; i <= 9; ++i) {
    const std::string id = "p" + std::to_string(i), name = "Достопримечат " + std::to_string(i);
    net().others.players.set(id, Dict{{"id", id}, {"name", name}, {"hq", i}, {"online", i % 2}});
  }
  for (const Vec2 view : {Vec2{1560, 720}, {960, 720}, {720, 720}}) {
    SCOPED_TRACE(view.x);
    const ScreenKeyboard phone(720, 380);
    app->resize(int(view.x), int(view.y));
    show({{"tab", "private"}});
    press_control(window->find<TextField>("Search"));
    app->tree().input().type("досто");
    frames(20);
    app->frame(1.0 / 60);
    keep_picture(app->picture(), "pages/chat_search_" + std::to_string(int(view.x)));
    const auto rows = window->all_below<RowList>().front()->all_below<ContentButton>();
    EXPECT_EQ(rows.size(), 9u);
    EXPECT_GE(std::ranges::count_if(rows,
                                    [](const Control* row) {
                                      const Rect rect = row->view_rect();
                                      return rect.y >= 0 && rect.bottom() <= 340;
                                    }),
              3);
    window->find<TextField>("Search")->drop_focus();
    frames();
  }
}

class AdminChat : public Chat {
 protected:
  AdminChat() { player = "Chief"; }
};

TEST_F(AdminChat, pictures) {
  const View<> player{{"id", "2b1c77e0"},
                      {"name", "Достопримечательность"},
                      {"seen", clock().unix_time() - 7200},
                      {"banned", true},
                      {"device", "Linux · 1080×2340"},
                      {"birthday", "2001-07-15"},
                      {"gender", "f"},
                      {"joined", clock().unix_time() - 9e6},
                      {"hq", 17},
                      {"power", 1284300},
                      {"troops", 48210},
                      {"gold", 12400000},
                      {"steel", 8200000},
                      {"oil", 3700000},
                      {"diamonds", 4320},
                      {"alliance", "[STL] Steel Dawn"},
                      {"buildings", List{"hq 17", "barracks 16", "factory 15", "artillery 15",
                                         "hospital 12", "depot 14", "power 17", "comms 9"}}};
  save("admin_card", "screen.chat", {{"tab", "private"}},
       [&] { AdminPlayerCard::open(*window->page(), player); });
}

TEST_F(AdminChat, answers_and_bans_a_player) {
  other->chat.admin_chat_send("Help me");
  show({{"tab", "private"}});
  ASSERT_TRUE(run([this] { return reads("Boar  · online"); }));
  press_row("Boar  · online");
  EXPECT_TRUE(line("Help me"));
  say("What is it?");
  ASSERT_TRUE(run([this] { return other->chat.admin_chat.size() == 2; }));

  press_control(window->find<Button>("Dots"));
  press("Profile");
  ASSERT_TRUE(run([this] { return reads("Online now"); }));
  press("Ban");
  for (Button* one : window->all_below<Button>()) {
    if (one->seen() && one->is_named("CardAction")) press_control(one);
  }
  ASSERT_TRUE(run([this] { return notice == "Boar banned"; })) << notice;
  EXPECT_TRUE(button("Unban"));
  EXPECT_FALSE(reads("Online now"));
  EXPECT_TRUE(reads("BANNED"));

  // Held wide the card must scroll.
  const auto begins_with_buttons = [this] {
    return written().find("\nUnban\n") < written().find("\nBANNED\n");
  };
  EXPECT_FALSE(begins_with_buttons());
  app->tree().view({1560, 720}, 1);
  EXPECT_TRUE(begins_with_buttons());
}

TEST_F(AdminChat, a_late_answer_names_who_was_banned) {
  other->chat.admin_chat_send("Help");
  other->chat.chat_group_new("Night watch", List{net().my_id()});
  show({{"tab", "private"}});
  ASSERT_TRUE(run([this] { return reads("Help") && reads("Night watch"); }));
  press_row("Help");
  press_control(window->find<Button>("Dots"));
  press("Ban");
  press("Ban");
  window->page()->go_back();
  frames();
  press_row("Night watch");
  notice.clear();
  ASSERT_TRUE(run([this] { return !notice.empty(); }));
  EXPECT_EQ(notice, "Boar banned");
}

// Also in what he wrote before: who mentions him by the old one would not reach him.
TEST_F(AdminChat, a_renamed_player_goes_by_his_new_name) {
  other->chat.world_chat_send("Hello");
  other->chat.admin_chat_send("Help me");
  show({{"tab", "private"}});
  ASSERT_TRUE(run([this] { return reads("Boar  · online"); }));
  press_row("Boar  · online");
  ASSERT_TRUE(line("Help me"));
  other_game->act("rename", {{"name", "Wolf"}});
  EXPECT_TRUE(run([this] { return reads("Wolf\n"); }));
  EXPECT_FALSE(reads("Boar")) << written();
  show({{"tab", "private"}});
  EXPECT_TRUE(reads("Wolf  · online"));
  show();
  EXPECT_TRUE(line("Hello"));
  EXPECT_TRUE(reads("Wolf"));
}

TEST_F(Chat, a_lost_link_loses_no_text) {
  show();
  net().session.stop_for_check();
  ASSERT_FALSE(net().connected());
  net().chat.world_chat = List{message(1, "a", "Boar", "Hi", 1)};
  show();
  say("Precious words");
  EXPECT_EQ(bar().field()->text(), "Precious words");
  EXPECT_EQ(notice, "Connection lost: you can only look around for now");
}

TEST_F(Chat, refused_lines_come_back_before_what_is_typed_since) {
  show();
  say("Who has artillery?");
  say("And who has tanks?");
  say("Anybody?");
  bar().field()->text("Hello?");
  ASSERT_TRUE(run([this] { return line("Who has artillery?") && !notice.empty(); }));
  EXPECT_EQ(notice, "Too fast — wait a couple of seconds");
  EXPECT_EQ(bar().field()->text(), "And who has tanks? Anybody? Hello?");
}

// Most people write, send and leave.
TEST_F(Chat, a_refused_line_waits_for_whoever_has_closed_the_page) {
  show();
  say("Who has artillery?");
  say("And who has tanks?");
  window->close();
  frames(30);
  ASSERT_FALSE(window->is_open());
  ASSERT_TRUE(run([this] { return !notice.empty(); }));
  show();
  EXPECT_EQ(trimmed(bar().field()->text()), "And who has tanks?");
}

TEST_F(Chat, lines_too_long_for_one_come_back_one_by_one) {
  const std::string talk = net().chat.chat_dm_id(other->my_id());
  const std::string long_lines[] = {std::string(200, 'a'), std::string(200, 'b')};
  other->chat.chat_say(talk, "Tell me all");
  show({{"tab", "private"}});
  ASSERT_TRUE(run([this] { return entry("Boar") != nullptr; }));
  press_row("Boar");
  for (const std::string& text : long_lines) net().chat.returned(talk, text);
  for (const std::string& text : long_lines) {
    EXPECT_EQ(trimmed(bar().field()->text()), text);
    press_control(bar().find<Button>("Send"));
  }
  EXPECT_EQ(bar().field()->text(), "");
}

// A group can be refused while a line is under way.
TEST_F(Chat, only_what_was_said_comes_back) {
  const std::string talk = net().chat.chat_dm_id(other->my_id());
  other->chat.chat_say(talk, "Where are you?");
  ASSERT_TRUE(run([&] { return net().chat.chats.has(talk); }));
  net().chat.chat_group_rename("group:7", "Not mine");
  net().chat.chat_say(talk, "At the river");
  ASSERT_TRUE(run([&] { return net().chat.chats[talk].list("msgs").size() == 2; }));
  EXPECT_EQ(notice, "You are not allowed to do this");
  EXPECT_EQ(Client::get().chat_board.draft(talk), "");
}

TEST_F(Chat, a_lost_link_takes_nothing_along) {
  other->chat.chat_say(other->chat.chat_dm_id(net().my_id()), "Where are you?");
  show({{"tab", "private"}});
  ASSERT_TRUE(run([this] { return entry("Boar") != nullptr; }));
  press_row("Boar");
  say("At the river");
  ASSERT_TRUE(run([this] { return line("At the river") != nullptr; }));
  say("Send tanks");
  say("And guns");
  bar().field()->insert("Hello?");
  net().session.retry();
  frames();
  EXPECT_EQ(notice, "Connection dropped — the action may not have arrived");
  bool answered = false;
  net().chat.chats_changed.connect(*window, [&answered] { answered = true; });
  ASSERT_TRUE(run([&answered] { return net().connected() && answered; }));
  std::string missing;
  for (const char* text : {"Send tanks", "And guns"}) {
    if (!line(text)) missing += std::string(text) + " ";
  }
  EXPECT_EQ(bar().field()->text(), missing + "Hello?");
}

TEST_F(Chat, a_line_comes_back_where_it_was_said) {
  const std::string talk = net().chat.chat_dm_id(other->my_id());
  other->chat.chat_say(talk, "Where are you?");
  show();
  ASSERT_TRUE(run([&] { return net().chat.chats.has(talk); }));
  net().chat.returned(talk, "Here");
  EXPECT_EQ(bar().field()->text(), "") << "the others need not hear it";
  window->all_below<TabStrip>().front()->select("private");
  frames();
  press_row("Boar");
  EXPECT_EQ(bar().field()->text(), "Here ");
}

// What is said over a link that dies may arrive all the same.
class ChatOverBadLink : public Chat {
 protected:
  class Passing : public Element {
   public:
    explicit Passing(Relay& relay) : relay_(relay) { frame_steps(true); }
    std::string_view kind() const override { return "Passing"; }

   protected:
    void on_frame(double) override { relay_.poll(); }

   private:
    Relay& relay_;
  };
  ChatOverBadLink() { player = "Chief"; }
  void before_client() override {
    Chat::before_client();
    relay = std::make_unique<Relay>(server.port());
    relay->delay = relay->loss = relay->doubled = relay->late = 0;
    words[0] = "--net=" + relay->address();
    root().add<Passing>(*relay);
  }
  std::unique_ptr<Relay> relay;
};

TEST_F(ChatOverBadLink, only_lines_that_have_not_arrived_come_back) {
  Chats& chat = net().chat;
  const std::string boar = other->my_id(), talk = chat.chat_dm_id(boar);
  const struct {
    std::string place;
    std::function<void(const char*)> say;
  } cases[] = {{"world", [&](const char* text) { chat.world_chat_send(text); }},
               {talk, [&](const char* text) { chat.chat_say(talk, text); }},
               {"admin", [&](const char* text) { chat.admin_chat_send(text); }},
               {boar, [&](const char* text) { chat.admin_chat_send(text, boar); }}};
  for (const auto& test : cases) {
    SCOPED_TRACE(test.place);
    const auto draft = [&] { return Client::get().chat_board.draft(test.place); };
    test.say("Arrives");
    frames();
    relay->loss = 1;
    test.say("Is lost");
    frames();
    relay->loss = 0;
    net().session.retry();
    ASSERT_TRUE(run([&] { return !draft().empty(); }));
    EXPECT_EQ(draft(), "Is lost ");
  }
}

TEST_F(Chat, each_talk_keeps_what_is_half_typed) {
  other->chat.chat_say(other->chat.chat_dm_id(net().my_id()), "Can I trust you?");
  show({{"tab", "private"}});
  ASSERT_TRUE(run([this] { return entry("Boar") != nullptr; }));
  const auto type = [this](const std::string& text) { bar().field()->insert(text); };
  const auto typed = [this] { return bar().field()->text(); };
  auto* tabs = window->all_below<TabStrip>().front();
  press_row("Boar");
  type("The code is");
  window->page()->as<Page>()->go_back();
  tabs->select("world");
  // As fast as keys can be.
  bar().sent();
  frames();
  EXPECT_EQ(typed(), "");
  type("Hello all");
  tabs->select("private");
  frames();
  press_row("Boar");
  EXPECT_EQ(typed(), "The code is");
  show({{"tab", "world"}});
  EXPECT_EQ(typed(), "Hello all") << "also while the page is closed";
  for (const Value& line : net().chat.world_chat) {
    EXPECT_NE(line.dict().view("text"), "The code is");
  }
}

TEST_F(Chat, what_is_read_stands_still_while_others_talk) {
  show();
  // As many lines as a chat holds, up to that one.
  const auto talk_on = [](int newest) {
    List lines;
    for (int id = newest - 99; id <= newest; ++id) {
      lines.add(message(id, "a", "Boar", "Line " + std::to_string(id), 1000 + id));
    }
    net().chat.world_chat = lines;
    net().chat.world_chat_changed();
  };
  talk_on(100);
  frames();
  auto* area = window->all_below<PageBody>().front()->area();
  area->y_bar().set_value(area->y_bar().room() / 2);
  frames();
  const double before = line("Line 50")->view_rect().y;
  for (int id = 101; id <= 110; ++id) {
    talk_on(id);
    frames(2);
    EXPECT_NEAR(line("Line 50")->view_rect().y, before, 0.5) << id;
  }
  area->y_bar().set_value(1e9);
  frames();
  talk_on(111);
  frames();
  EXPECT_TRUE(area->view_rect().contains(line("Line 111")->view_rect().centre()));
}

TEST_F(Chat, the_log_keeps_rows_that_stay) {
  ManualClock time(1'000'000);
  const ClockInUse in_use(time);
  auto* log = root().add<ChatLog>();
  const auto marks = [log] {
    int count = 0;
    for (Label* label : log->all_below<Label>()) count += label->look() == "ChatTime";
    return count;
  };
  std::vector<ChatLine> lines = {{.id = "1", .author = "A", .text = "a", .at = 1000},
                                 {.id = "2", .author = "B", .text = "b", .at = 1299},
                                 {.id = "3", .author = "A", .text = "c", .at = 1599}};
  log->set_lines(lines);
  frames();
  EXPECT_EQ(marks(), 2) << "299 seconds are no pause, 300 are";
  const auto rows = log->all_below<ChatRow>();
  const Weak<ChatRow> last(rows.back());

  // The chat drops its oldest line for a new one.
  lines.erase(lines.begin());
  lines.push_back({.id = "4", .author = "B", .text = "d", .at = 1600});
  log->set_lines(lines);
  frames();
  EXPECT_EQ(log->all_below<ChatRow>().size(), 3u);
  EXPECT_TRUE(last);

  // Another face of an author, or another chat, makes them anew.
  lines[1].avatar = 2;
  log->set_lines(lines);
  frames();
  EXPECT_FALSE(last);
  EXPECT_EQ(log->all_below<ChatRow>().size(), 3u);
  log->set_lines({});
  frames();
  EXPECT_EQ(marks(), 0);

  EXPECT_EQ(ChatLog::stamp(999'999), "13:46");
  EXPECT_EQ(ChatLog::stamp(1'000'000 - 5 * 86'400), "07.01 13:46");
  EXPECT_EQ(ChatLog::stamp(0), "");
}

}  // namespace
}  // namespace kelbrin
