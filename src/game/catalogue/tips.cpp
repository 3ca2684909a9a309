#include "game/catalogue/tips.h"

#include "core/message_id.h"
#include "game/game_core.h"

namespace kelbrin {

constinit const std::array<Tip, 35> Tips::CARDS = {{
    {"refinery", "Ore Plant"_t, "refinery", "",
     "The Ore Plant turns ore into gold, and gold pays for everything from boots to "
     "tanks. It works day and night, even while you sleep, but its store holds only eight "
     "hours of output.\n\n"
     "Tap the marked plot, then Build."_t},
    {"collect", "Resource gathering"_t, "", "ui/hud_icons/resource_gold.png",
     "Gold is ready and getting cold. What a building has made waits inside until you "
     "fetch it, and a full store makes nothing more.\n\n"
     "Tap the sign above the plant to collect."_t},
    {"barracks", "Barracks"_t, "barracks", "",
     "A base without soldiers is a very tidy gift to the raiders. The Barracks train "
     "infantry, and every third level brings a better kind of soldier.\n\n"
     "Tap the marked plot, then Build."_t},
    {"train", "Troop training"_t, "", "units/troops/inf_1/icon.png",
     "Recruits are trained in batches: one batch at a time, and the higher the building's "
     "level, the larger the batch. They march out by themselves when they are done.\n\n"
     "Tap the Barracks, then Train."_t},
    {"hq", "HQ"_t, "hq", "",
     "No building can outgrow the HQ, so its level sets the pace for the whole base. New "
     "levels also open new plots.\n\n"
     "Before it grows, the HQ wants to see one other building in good shape. Its page "
     "says which."_t},
    {"steel", "Steel Mill"_t, "steel", "",
     "From level 4 on, every building costs steel as well as gold. The Steel Mill rolls it "
     "day and night, for tanks and guns too."_t},
    {"hospital", "Hospital"_t, "hospital", "",
     "After a battle the wounded need a bed. As many as the Hospital has room for can be "
     "healed, for a quarter of what a new soldier costs; for the rest it is too late.\n\n"
     "Build it before the first serious fight, not after."_t},
    {"conquest", "Conquest"_t, "", "ui/hud_icons_mono/tab_conquest.png",
     "Conquest is a chain of raider squads, each a little ruder than the last. These "
     "fights are drills: nobody is hurt, so a defeat costs only pride.\n\n"
     "Every stage you clear brings a reward at once, and trophies that pile up for up to "
     "twelve hours."_t},
    {"recruit", "Recruitment Post"_t, "recruit", "",
     "Heroes do not answer advertisements; they follow the smell of tea. Build a "
     "Recruitment Post and they will come, and one recruit is free every day."_t},
    {"recruit_do", "How to recruit"_t, "", "items/recruit_token/icon.png",
     "One recruit costs one token, or diamonds when the tokens run out. Sometimes a hero "
     "walks in, sometimes only a stack of field manuals, and manuals are useful too.\n\n"
     "A hero you already have brings tokens of their own, and those buy stars."_t},
    {"squad", "Hero lineup"_t, "", "heroes/grach/portrait.png",
     "Three heroes lead your troops into battle, and each of them helps one class: "
     "infantry, tanks or artillery. Three different classes are a good start.\n\n"
     "Open Heroes and fill the free places."_t},
    {"factory", "Tank Factory"_t, "factory", "",
     "Infantry holds the ground, tanks take it. They need steel as well as gold, and they "
     "shrug off artillery like rain.\n\n"
     "Tap the marked plot, then Build."_t},
    {"world", "World map and marches"_t, "", "ui/hud_icons_mono/field_world.png",
     "Beyond the fence begins the world: raider camps, resource fields and the bases of "
     "other generals.\n\n"
     "Tap a target, choose the soldiers, and off they go. Compare the two powers first. "
     "The raiders do, too."_t},
    {"fields", "Resource fields"_t, "", "ui/hud_icons/resource_silver.png",
     "Ore fields, scrapyards and oil patches lie about the map for anyone who comes with "
     "enough pockets. The more soldiers you send, the more they carry.\n\n"
     "Tap a field and send a squad. It comes home by itself."_t},
    {"alliance", "Alliance"_t, "", "ui/hud_icons_mono/tab_alliance.png",
     "One general is a garrison, thirty are an argument. An alliance gives you:\n"
     "• help with everything that takes long\n"
     "• gifts that your allies' purchases bring\n"
     "• technologies that make everyone stronger\n"
     "• rallies against targets too big for one\n\n"
     "Open the Alliance page and pick one."_t},
    {"artillery", "Artillery Park"_t, "artillery", "",
     "Guns are at their best against infantry and at their worst with tanks on their "
     "doorstep. Keep somebody solid in front of them.\n\n"
     "Tap the marked plot, then Build."_t},
    {"lab", "Research Center"_t, "lab", "",
     "The Research Center improves what you already have: faster builders, richer mines, "
     "harder hits. One topic at a time, because there is only one blackboard."_t},
    {"derrick", "Oil Rig"_t, "derrick", "",
     "From level 8 on, buildings want oil as well, and better tanks have been drinking it "
     "all along. Put up a rig early and the barrels will be waiting."_t},
    {"command", "Command Post"_t, "command", "",
     "The Command Post sends out your squads. Each level makes room for more soldiers in "
     "a squad, and every tenth one opens another march."_t},
    {"power", "Power Plant"_t, "power", "",
     "Plug it in and everything runs faster: each level adds one percent to all "
     "production. The HQ needs it for level 10, and from 20 on for every level."_t},
    {"tesla", "Storm Tower"_t, "tesla", "",
     "Should raiders come, a Storm Tower strikes them on their way in, before your soldiers "
     "have found their helmets. Two towers are better than one, and they never ask for leave."_t},
    {"attack", "A squad is marching on your base!"_t, "", "ui/hud_icons_actions/alarm.png",
     "A general has taken a liking to your warehouses. There is still time.\n\n"
     "Call your squads home and heal the wounded, or raise a Camo net and the raid turns "
     "back empty-handed. The Alert page shows when it arrives."_t},
    {"rally", "Alliance rally"_t, "", "ui/hud_icons_actions/activity.png",
     "An ally is gathering a joint attack. For ten minutes you can send a squad along; "
     "losses are shared, and so is the loot.\n\n"
     "Open Alert and join before they leave."_t},
    {"page:screen.hunt", "Alert"_t, "", "ui/hud_icons_actions/alarm.png",
     "Everything that cannot wait is here: raids on your base, alliance rallies, "
     "urgent calls and duel challenges. When the lamp on the screen lights up, this is "
     "the page to open."_t},
    {"page:screen.guide", "Handbook"_t, "", "items/xp/icon.png",
     "The field handbook, this time without coffee stains. Each topic takes a minute to "
     "read and saves an hour of guessing."_t},
    {"page:screen.heroes", "Heroes"_t, "", "heroes/grach/portrait.png",
     "Your heroes live here. Manuals raise their level, tokens buy stars, and the three "
     "in the lineup lead your troops.\n\n"
     "Tap a hero to see what they are good at."_t},
    {"page:screen.troops", "Troops"_t, "", "units/troops/tank_1/icon.png",
     "Infantry beats tanks, tanks beat artillery, artillery beats infantry. An army with "
     "some of each is hard to surprise.\n\n"
     "Choose a class, set the number and train."_t},
    {"page:screen.inventory", "Backpack"_t, "", "items/chest_common/icon.png",
     "Items that you win, buy or are given end up in the backpack. Resources in here are "
     "safe from raids until you take them out.\n\n"
     "Tap an item to see what it does."_t},
    {"page:screen.alliance", "Alliance"_t, "", "ui/hud_icons_mono/tab_alliance.png",
     "Help your allies at least once a day: it costs nothing, they finish sooner, and you "
     "earn points for the alliance shop.\n\n"
     "When something of yours takes long, ask for help in return."_t},
    {"page:screen.events", "Events"_t, "", "ui/hud_icons_actions/events.png",
     "Every event rewards something you do anyway: building, training, fighting. Look at "
     "what scores today, and save your speedups for the right day."_t},
    {"page:screen.rewards", "Rewards"_t, "", "ui/hud_icons_actions/offers.png",
     "Everything that piled up for you while you were busy: daily login, activity chests, "
     "trophies and gifts. Come by once a day; nobody posts it to you."_t},
    {"page:screen.research", "Research"_t, "lab", "",
     "Three branches: growth, economy and warfare. A row opens with the Research Center's "
     "level and one topic of level 3 in the row above."_t},
    {"page:screen.conquest", "Conquest"_t, "", "ui/hud_icons_mono/tab_conquest.png",
     "Compare the two powers before you press Fight. If the raiders are ahead, train more "
     "troops or change the lineup; they will wait.\n\n"
     "Collect your trophies twice a day, for after twelve hours they stop piling up."_t},
    {"page:screen.store", "Shop"_t, "", "ui/hud_icons/resource_diamonds.png",
     "Packs, supplies for diamonds, and a merchant who changes his stock every eight "
     "hours. In this test build packs cost no real money, so nobody will be cross about "
     "the bill."_t},
    {"page:screen.world", "World map"_t, "", "ui/hud_icons_mono/field_world.png",
     "Drag to look around, pinch to see more. Tap a camp, a field or a base to learn what "
     "it holds and how far away it is.\n\n"
     "Every squad of yours starts from your own base."_t},
}};

namespace Tips {
namespace {

constexpr std::string_view ART_DIR = "base/art/buildings/";

const Tip* find(std::string_view id) {
  for (const Tip& one : CARDS) {
    if (one.id == id) return &one;
  }
  return nullptr;
}

}  // namespace

bool has(std::string_view id) {
  return find(id) != nullptr;
}

TipCard card(std::string_view id) {
  TipCard card{std::string(id), {}, {}, {}, "Got it"_t};
  if (const Tip* tip = find(id)) {
    card.title = tip->title;
    card.body = tip->text;
    // The picture of a building that has just been put up.
    card.icon = tip->art.empty() ? std::string(tip->icon)
                                 : std::string(ART_DIR) + std::string(tip->art) + "_t0.png";
  }
  return card;
}

bool seen(const GameCore& core, std::string_view id) {
  return core.map("tips").flag(id);
}

void mark(GameCore& core, std::string_view id) {
  // Only what there is: a client could name others without end.
  if (!id.empty() && !has(id)) return;
  core.map("tips").set(id, true);
  core.touch(ChangeTopic::TIPS);
}

void forget_unknown(GameCore& core) {
  Dict known;
  for (auto [id, seen] : std::as_const(core).map("tips")) {
    if (id.empty() || has(id)) known.set(id, seen);
  }
  if (known.size() < std::as_const(core).map("tips").size()) core.state.set("tips", known);
}

}  // namespace Tips
}  // namespace kelbrin
