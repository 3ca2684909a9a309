#include "game/catalogue/guide.h"

namespace kelbrin {

constinit const std::array<GuideTopic, 19> Guide::TOPICS = {{
    {"base", "Base and resources"_t, "ui/hud_icons/resource_gold.png",
     "Four things keep a base alive: gold for everything, steel for everything solid, oil "
     "for everything that roars, and diamonds for everything that should have been ready "
     "yesterday.\n\n"
     "The Ore Plant, the Steel Mill and the Oil Rigs work around the clock, even while the game is "
     "closed. Each of them stores eight hours of output and then stops, so look in three "
     "times a day.\n\n"
     "Tap a building to collect from it. To collect everything at once, tap a resource at the "
     "top of the screen, then \"Collect from base\"."_t},
    {"build", "Building and HQ"_t, "items/builder_48h/icon.png",
     "Every building has its own plot, and the HQ opens them one after another. No building "
     "can outrank the HQ, and before each new level the HQ waits until one or two of them have "
     "caught up.\n\n"
     "One builder works at a time. A second one comes with VIP 2 or with the \"Second "
     "builder\" item, and when only five minutes are left, the job can be finished for free.\n\n"
     "In a hurry? Ask your alliance for help, use a speedup, or pay in diamonds."_t},
    {"base_fields", "Ore field and ore trucks"_t, "items/boost_prod/icon.png",
     "The ore field lies right on your base. The Ore Plant has a truck of its own that "
     "drives there, fills up and brings the ore home.\n\n"
     "The driver knows the way and needs no orders. If he honks at your tank, he is "
     "probably right."_t},
    {"troops", "Troops and training"_t, "items/train/icon.png",
     "There are three classes. Infantry beats tanks, tanks beat artillery, artillery beats "
     "infantry, each time with 50% more damage. The forecast on the march page tells "
     "which of yours do best.\n\n"
     "Each class has ten tiers. Its building opens a new one at every third level, and each "
     "level makes the batches larger.\n\n"
     "A new tier costs more and is worth it: one Exo-trooper does the work of a whole row of "
     "recruits, and eats less."_t},
    {"hospital", "Hospital and wounded"_t, "items/heal/icon.png",
     "Soldiers who go down in battle are only wounded at first. The Hospital takes in as "
     "many as it has beds; whoever finds no bed is lost.\n\n"
     "Healing costs a quarter of a new soldier and far less time, and all the wounded are "
     "treated together.\n\n"
     "Empty the beds before the next big fight. The wounded who are already being healed do "
     "not take up room."_t},
    {"heroes",
     "Heroes"_t,
     "items/xp/icon.png",
     "Each hero leads one class of troops, strikes with a combat skill in certain rounds, "
     "and helps the base with a special skill, even from the reserve.\n\n"
     "Field manuals raise a hero's level. At the level cap the hero needs a star, and stars "
     "are bought with that hero's own tokens.\n\n"
     "Rare heroes are easy to find, legendary ones are hard to forget."_t,
     {},
     "heroes"},
    {"squad",
     "Lineup"_t,
     "items/recruit_token/icon.png",
     "The lineup has room for three heroes. They lead the conquest drills and defend the "
     "base, unless they are out on a march.\n\n"
     "A hero strengthens only their own class. With three different classes everybody gets a "
     "share; with three of the same, one class hits like a hammer.\n\n"
     "No idea whom to take? Auto picks the best ones of different classes."_t,
     {},
     "heroes"},
    {"recruit",
     "Hero recruiting"_t,
     "items/recruit_elite/icon.png",
     "There are two ways to recruit. A standard recruit mostly brings manuals and now and "
     "then a rare hero. A special recruit brings better people, and every tenth one is at "
     "least epic.\n\n"
     "Both cost a token or diamonds, and ten at once are cheaper. One standard recruit is "
     "free every day, and more often as the Post grows.\n\n"
     "A hero you already have brings ten tokens instead, and ten tokens of a new hero are "
     "enough to call them in."_t,
     {},
     "heroes"},
    {"conquest",
     "Conquest"_t,
     "ui/hud_icons_actions/activity.png",
     "Conquest is an endless road with a squad of raiders on every stage. Your lineup and "
     "your best troops fight, and nobody is lost: it is a drill with real rewards.\n\n"
     "The more stages you have cleared, the more trophies come in by themselves. They "
     "pile up for twelve hours, so collect them in the morning and in the evening."_t,
     {},
     "conquest"},
    {"world", "World map and marches"_t, "ui/hud_icons_mono/field_world.png",
     "Tap a target on the map to see its level, its power and what it pays. Then choose "
     "soldiers, and a tank to go with them: every tank kind helps a squad in its own "
     "way.\n\n"
     "The Command Post decides how many squads can be out at once and how large they may "
     "be. A squad on its way can be recalled at any time.\n\n"
     "The forecast on the march page is not a guess. The battle will go just as it says."_t},
    {"world_fields", "World map fields: ore, scrap, oil"_t, "items/boost_gather/icon.png",
     "Ore fields give gold, scrapyards give steel, oil patches give oil. A squad works "
     "until its sacks are full or the field is empty, and then walks home.\n\n"
     "One soldier carries twelve pieces, whatever his rank. A crowd of recruits is "
     "therefore the best digging party.\n\n"
     "An empty field recovers within an hour. In the shared world a rival may turn up and "
     "fight for yours, so leave somebody there who can hold it."_t},
    {"camps", "Raider camps and generals' bases"_t, "items/boost_attack/icon.png",
     "Raider camps pay gold, from level 5 on steel as well, and sometimes a crate. A beaten camp "
     "is gone for half an hour, then the raiders are back and in a bad mood.\n\n"
     "Generals' bases are harder and much richer. After a successful raid a base is "
     "shielded for two hours.\n\n"
     "The wounded come home with the squad and need beds in the Hospital."_t,
     "Raider camps pay gold, from level 5 on steel as well, and sometimes a crate. A beaten camp "
     "is gone for half an hour at most, then the raiders are back and in a bad mood.\n\n"
     "The bases on this map belong to other players, and nobody marches on those. Tap one to "
     "challenge its general to a duel.\n\n"
     "The wounded come home with the squad and need beds in the Hospital."_t},
    {"defense", "Raids on your base and shields"_t, "items/shield_8h/icon.png",
     "Below HQ 6 nobody bothers you. After that, a general from next door may send a squad "
     "every few hours, and the alert lamp gives you a few minutes' warning.\n\n"
     "Storm Towers thin out the raiders on the way, and the troops at home do the rest. If "
     "the base falls, the Warehouse keeps its share and the raiders carry off up to a quarter of "
     "what lies outside.\n\n"
     "A Camo net hides the base for eight hours. Whoever turns up meanwhile goes home "
     "empty-handed."_t,
     "Nobody raids bases in the shared world. Yours is safe day and night, with or without a "
     "Camo net.\n\n"
     "What a rival can take from you is a field. If his squad beats yours, yours walks home with "
     "what it has gathered so far. Allies leave each other's squads in peace.\n\n"
     "Storm Towers lead a quiet life here, but they still add to your power, and the HQ still "
     "asks for a Warehouse."_t},
    {"alliance", "Alliance"_t, "ui/emblem/storm_gear.png",
     "Allies speed up your timers when you ask, and you do the same for them. Each help "
     "earns alliance points for the alliance shop, up to fifty times a day.\n\n"
     "Gold donations raise the alliance's technologies, and those make every member "
     "stronger. Gifts arrive when allies buy packs.\n\n"
     "Ranks go from R1 to R5. R5 leads, R4 helps to lead, and everyone else knows better."_t},
    {"rally", "Alliance rallies"_t, "ui/hud_icons_actions/activity.png",
     "A rally is a joint attack on a target that is too strong for one. It gathers for "
     "ten minutes; send your squad in that time and it marches with the others.\n\n"
     "Losses and loot are shared out by strength, and after a victory even the smallest squad "
     "takes home a quarter of the loot. The march page tells beforehand whether you will win."_t},
    {"events",
     "Events"_t,
     "ui/hud_icons_actions/events.png",
     "The calendar shows what is running and what comes next. During an event your ordinary "
     "work earns points, and each milestone pays a reward.\n\n"
     "Rewards are claimed by hand and only while the event runs. Many a crate has been "
     "left behind by somebody who meant to come back tomorrow."_t,
     {},
     "events"},
    {"research",
     "Research"_t,
     "items/research/icon.png",
     "The Research Center works on one topic at a time. Its level opens the rows of the "
     "tree, and each row wants one topic of level 3 in the row above.\n\n"
     "Growth saves time, economy fills the warehouse, warfare wins battles. Start with "
     "the crews that build faster, and everything else comes sooner."_t,
     {},
     "research"},
    {"speedups", "Speedups"_t, "items/speed/icon.png",
     "General speedups fit every timer. Special ones fit only building, research, "
     "training or healing, so use those first and keep the others for emergencies.\n\n"
     "Before you use one, ask the alliance: help is free. And the last five minutes of a "
     "building are free as well."_t},
    {"vip", "VIP, shop and rewards"_t, "items/vip_100/icon.png",
     "Packs and diamonds that you buy raise your VIP level. The higher it is, the faster your "
     "base produces, builds and trains, and from VIP 2 on a second builder works too.\n\n"
     "From VIP 1 on, a chest waits for you every day on the VIP tab of the shop, and a higher "
     "level packs it fuller.\n\n"
     "The shop also has packs, diamonds and supplies, and its merchant gets new stock every eight "
     "hours. In this test build nothing costs real money."_t},
}};

namespace Guide {
namespace {

struct PageTopic {
  PageName page;
  std::string_view topic;
};

constexpr PageTopic TOPIC_OF_SCREEN[] = {
    {"screen.troops", "troops"},     {"screen.heroes", "heroes"},
    {"screen.conquest", "conquest"}, {"screen.inventory", "speedups"},
    {"screen.alliance", "alliance"}, {"screen.store", "vip"},
    {"screen.speedup", "speedups"},  {"screen.research", "research"},
    {"screen.events", "events"},     {"screen.rewards", "vip"},
    {"screen.march", "world"},       {"screen.hunt", "defense"},
    {"screen.building", "build"},    {"screen.profile", "base"},
};

}  // namespace

const GuideTopic* topic(std::string_view id) {
  for (const GuideTopic& one : TOPICS) {
    if (one.id == id) return &one;
  }
  return nullptr;
}

bool has(std::string_view id) {
  return topic(id) != nullptr;
}

std::string_view topic_of_screen(PageName page) {
  for (const PageTopic& one : TOPIC_OF_SCREEN) {
    if (one.page == page) return one.topic;
  }
  return {};
}

}  // namespace Guide
}  // namespace kelbrin
