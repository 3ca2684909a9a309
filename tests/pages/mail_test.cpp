// The mailbox.
#include "game/rules/mail_rules.h"
#include "page_test.h"

namespace kelbrin {
namespace {

class MailPages : public PageTest {
 protected:
  // The newest letter comes first.
  Dict add_letter(Dict fields) {
    const int64_t id = state.whole("mail_seq") + 1;
    state.set("mail_seq", id);
    Dict letter{{"id", id},
                {"kind", "system"},
                {"title", "Welcome, general"},
                {"body", "The base is yours."},
                {"time", state.num("clock") - 3700.0 * static_cast<double>(id)},
                {"read", false},
                {"attach", Dict()},
                {"claimed", true}};
    letter.merge(fields);
    state.own_list("mail").insert(0, letter);
    return letter;
  }
  void add_usual_letters() {
    add_letter({{"read", true}});
    add_letter({{"title", "Supplies from headquarters"},
                {"body", "For the brave defence of the northern road."},
                {"attach", Dict{{"diamonds", 50}, {"gold", 18000}, {"chest_rare", 1}}},
                {"claimed", false}});
    add_letter({{"kind", "report"},
                {"title", "Victory: Raider camp Lv. 21"},
                {"body", "The raiders fled. Loot is on its way home."},
                {"report", Dict{{"win", true},
                                {"mine", Dict{{"inf_2", 1296}, {"tank_3", 120}, {"art_1", 150}}},
                                {"a_losses", Dict{{"inf_2", 1012}, {"tank_3", 4}}},
                                {"enemy", Dict{{"inf_6", 1310}, {"tank_4", 640}}},
                                {"b_losses", Dict{{"inf_6", 1310}, {"tank_4", 640}}}}}});
    add_letter({{"title", "Archived order"}, {"archived", true}, {"read", true}});
  }
  Dict add_lost_field() {
    return add_letter({{"kind", "report"},
                       {"title", "Field not taken: Scrapyard Lv. 2"},
                       {"report", Dict{{"mine", Dict{{"inf_3", 30}}},
                                       {"a_losses", Dict{{"inf_3", 30}}},
                                       {"enemy", Dict{{"inf_3", 439}}},
                                       {"b_losses", Dict()}}}});
  }
  bool archived(int64_t id) { return MailRules::archived(MailRules::find(game().core, id)); }
};

TEST_F(MailPages, pictures) {
  save("mail_empty", "screen.mail");
  add_usual_letters();
  save("mail_list", "screen.mail");
  save("mail_gift", "screen.mail", {{"id", 2}});
  save("mail_report", "screen.mail", {{"id", 3}});
  save("mail_lost_field", "screen.mail", {{"id", add_lost_field()["id"]}});
  Dict shielded = add_letter({{"body", "The raid left empty-handed."}});
  ("Shield repelled a raid: "_t + Message("%s Lv. %d"_t, {"[WLF] Dostoprimechatelnost", 27}))
      .write(shielded, I18n::TITLE_FIELDS);
  save("mail_long_title", "screen.mail", {{"id", shielded["id"]}});
}

TEST_F(MailPages, reports_say_who_has_lost_nobody) {
  const Dict letter = add_lost_field();
  open("screen.mail", {{"id", letter["id"]}});
  EXPECT_TRUE(reads("30 (−30)")) << written();
  EXPECT_TRUE(reads("439\nNo losses.")) << written();
}

TEST_F(MailPages, letters_are_read_claimed_and_archived) {
  add_usual_letters();
  open("screen.mail");
  EXPECT_FALSE(reads("Archived order"));
  press_control(entry("Supplies from headquarters"));
  EXPECT_TRUE(MailRules::find(game().core, 2).flag("read"));
  EXPECT_TRUE(button("Delete")->disabled());
  press("Claim");
  EXPECT_EQ(game().core.item_count("chest_rare"), state.dict("items").whole("chest_rare") + 1);
  EXPECT_TRUE(button("Received")->disabled());
  press("Delete");
  EXPECT_TRUE(archived(2));
  EXPECT_TRUE(reads("Victory: Raider camp Lv. 21")) << "back on the list";
  EXPECT_FALSE(reads("Supplies from headquarters"));
}

// What lies in the archive goes for good, after a question.
TEST_F(MailPages, archive_has_a_list_of_its_own) {
  add_usual_letters();
  open("screen.mail");
  ASSERT_TRUE(window->page()->header_pressed());
  frames();
  EXPECT_TRUE(reads("Archived order"));
  EXPECT_FALSE(button("Claim all"));
  press("Delete all");
  EXPECT_EQ(game().core.list<Letter>("mail").size(), 4);
  EXPECT_TRUE(reads("Clear the archive?"));
  press("Delete");
  EXPECT_EQ(game().core.list<Letter>("mail").size(), 3);
  EXPECT_TRUE(window->page()->go_back());
  frames();
  EXPECT_TRUE(button("Claim all"));
  EXPECT_FALSE(window->page()->go_back());
}

TEST_F(MailPages, letters_grow_old_while_the_list_is_open) {
  ManualClock time(clock().unix_time());
  const ClockInUse in_use(time);
  add_letter({{"time", state.num("clock")}});
  open("screen.mail");
  time.advance(3 * 3600 + 30);
  frames(30);
  EXPECT_TRUE(reads("3h ago")) << written();
}

TEST_F(MailPages, letters_may_go_or_be_nonsense) {
  add_letter({{"kind", 7}, {"title", List{1}}, {"time", "soon"}, {"attach", 3}, {"report", 1}});
  state.own_list("mail").add("no letter");
  for (const Value& id : {Value(1), Value(99), Value("x")}) {
    open("screen.mail", {{"id", id}});
    EXPECT_TRUE(button("All"));
  }
  open("screen.mail", {{"id", 1}});
  EXPECT_TRUE(button("Delete"));
  game().load_state(DevStates::mid_game());
  frames(20);
  EXPECT_TRUE(reads("No mail."));
}

}  // namespace
}  // namespace kelbrin
