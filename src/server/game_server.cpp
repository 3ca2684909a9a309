// Life cycle, messages, signing in.
#include "server/game_server.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "core/clock.h"
#include "core/digest.h"
#include "core/format.h"
#include "core/json.h"
#include "core/log.h"
#include "core/message_id.h"
#include "core/text.h"
#include "game/catalogue/buildings.h"
#include "game/catalogue/resources.h"
#include "game/i18n.h"
#include "game/player_names.h"
#include "game/rules/alliance_rules.h"
#include "game/rules/base_rules.h"
#include "game/rules/stats.h"

namespace kelbrin {

namespace {

// "HQ Lv. 5", one line for each built plot.
List buildings_of(const GameCore& core) {
  List lines;
  for (const BuildingSlot& slot : Buildings::SLOTS) {
    if (const int64_t level = BaseRules::level(core, slot.id); level > 0) {
      lines.add(Message("%s Lv. %d"_t, {MessageArg::building(slot.type), level}));
    }
  }
  return lines;
}

}  // namespace

const MessageRow<GameServer, LinkId> GameServer::LINK_MESSAGES[] = {
    on<&GameServer::on_ping>, on<&GameServer::on_hello>, on<&GameServer::on_login>};
const MessageRow<GameServer, GameServer::Player&> GameServer::PLAYER_MESSAGES[] = {
    on<&GameServer::on_act>, on<&GameServer::on_moderation>, on<&GameServer::on_set_password>};

GameServer::GameServer() = default;
GameServer::~GameServer() = default;

Failure GameServer::start(const ServerSetup& setup) {
  accounts_.password_cost = setup.password_cost;
  accounts_.admins = setup.admins;
  save_seconds_ = setup.save_seconds;
  if (const Failure failure = storage_.open(setup.storage)) return failure.about(setup.storage);
  arena_ = std::make_unique<ServerArena>(arena_world());
  chat_.set_world(chat_world());
  if (const Failure fault = load())
    return setup.storage + ": " + fault.reason() +
           ". Nothing was changed; put back a good copy of the file";
  for (const std::string& admin : setup.admins) {
    if (!Accounts::good_name(admin) && accounts_.find_name(admin).empty())
      return fill("--admin=%s: a name has %d to %d letters or digits",
                  {admin, PlayerNames::LEAST, PlayerNames::MOST});
  }
  time_ = setup.time;
  double latest = 0;
  for (const auto& [id, player] : players_) latest = std::max(latest, player->core.now());
  clock_.start(latest);

  links_.on_message = [this](LinkId link, const std::string& text) { on_message(link, text); };
  links_.on_open = [this](LinkId link) { on_open(link); };
  links_.on_close = [this](LinkId link) { on_close(link); };
  links_.on_live = [this](LinkId link) {
    const auto session = sessions_.find(link);
    if (session == sessions_.end()) return;
    // An older state may still be under way on the old road: a whole one follows after a while.
    Player& player = *session->second;
    note(player, "all");
    player.pushed = clock().steady();
  };
  if (Failure failure = links_.listen(setup.links)) return failure;

  for (int number = 1; number <= setup.bots; ++number) {
    const std::string id = "bot_" + std::to_string(number);
    if (find(id)) continue;
    Edit<Account> account{
        {"id", id}, {"bot", number}, {"name", bot_name(number)}, {"joined", time()}};
    accounts_.add(account);
    make_player(account);
  }
  for (const auto& [id, player] : players_) grown_.insert(player.get());
  refresh_guilds();
  return {};
}

void GameServer::frame() {
  const double now = clock().steady();
  const double elapsed = last_frame_ < 0 ? 0 : now - last_frame_;
  last_frame_ = now;
  links_.poll();
  accounts_.checks.frame();
  greet_waiting();
  arena_->frame(elapsed);
  if (now >= next_rules_) {
    next_rules_ = now + RULES_SECONDS;
    step_everybody();
    drop_idle_links();
    tell_delayed();
    chat_.tell_admins();
  }
  if (now >= next_bots_) {
    next_bots_ = now + BOT_SECONDS;
    play_bots();
  }
  push_others(now);
  follow_up(now);
  links_.flush();
  if (const auto saved = storage_.saved()) note_saved(*saved);
  if (now >= next_save_ || changed_games_ >= MANY_GAMES) save();
}

void GameServer::wait(double seconds) {
  constexpr std::chrono::milliseconds TOGETHER(1);  // what arrives within it is handled at once
  const double end = clock().steady() + seconds;
  for (double left = seconds; left > 0; left = end - clock().steady()) {
    if (!links_.busy()) {
      links_.wait(left);
      std::this_thread::sleep_for(TOGETHER);
    }
    links_.poll();
    links_.flush();
  }
}

bool GameServer::stop() {
  note_saved(storage_.finish_save());
  for (const auto& [link, player] : sessions_) {
    player->account.set("seen", time());
    player->account_unsaved = true;
  }
  storage_.begin_save(changes());
  const bool saved = note_saved(storage_.finish_save());
  std::vector<LinkId> open;
  for (const auto& [link, player] : sessions_) open.push_back(link);
  for (const LinkId link : open) links_.close(link);
  links_.flush();
  return saved;
}

size_t GameServer::online() const {
  return sessions_.size();
}

bool GameServer::is_new() const {
  return std::ranges::all_of(players_, [](const auto& entry) { return entry.second->bot; });
}

const GameCore* GameServer::game_of(const std::string& id) const {
  const auto place = players_.find(id);
  return place == players_.end() ? nullptr : &place->second->core;
}

std::vector<std::string> GameServer::player_ids() const {
  std::vector<std::string> ids;
  for (const auto& [id, player] : players_) ids.push_back(id);
  return ids;
}

// ── Messages ────────────────────────────────────────────────────────────────────────────────────

void GameServer::send(LinkId link, const View<>& message) {
  const std::string text = to_json(message);
  if (text.size() <= MOST_BYTES)
    return links_.send(
        link, text,
        {.fast = MessageKind::is_fast(message.view("t")), .secret = !message.view("key").empty()});
  const auto guest = guests_.find(link);
  if (guest != guests_.end() && !std::exchange(guest->second.too_long, true))
    log_often(LogLevel::ERROR, "server", "\"%s\" has %d bytes and is not sent",
              {message["t"], text.size()});
}

bool GameServer::send_to(const std::string& id, const View<>& message) {
  const Player* player = find(id);
  if (!player || !player->link) return false;
  send(player->link, message);
  return true;
}

void GameServer::send_to_all(const View<>& message) {
  const std::string text = to_json(message);
  for (const auto& [link, player] : sessions_) links_.send(link, text);
}

void GameServer::on_message(LinkId link, const std::string& text) {
  if (text.size() > MOST_OF_STRANGERS && !sessions_.contains(link)) {
    log_often(LogLevel::WARNING, "server", "link %d says too much before signing in and is dropped",
              {link});
    links_.close(link);
    return;
  }
  const Result<Dict> message = parse_json_dict(text);
  if (!message) {
    log_often(LogLevel::WARNING, "server", "link %d sent no message (%s) and is dropped",
              {link, message.failure().reason()});
    links_.close(link);
    return;
  }
  if (hand_out(LINK_MESSAGES, *this, *message, link)) return;
  const auto session = sessions_.find(link);
  // What a stranger says goes into the log short and harmless.
  const auto kind = [&message] { return harmless(kind_of(*message), 40); };
  if (session == sessions_.end()) {  // nothing else counts before signing in
    log_often(LogLevel::WARNING, "server", "link %d says \"%s\" before signing in", {link, kind()});
    return;
  }
  Player& player = *session->second;
  player.asked = clock().steady();
  // Positions in a duel come all the time and cost little.
  if (!MessageKind::is_fast(kind_of(*message)) && !pace_.take(player.id))
    return refuse_pace(player, *message);
  if (arena_->on_message(player.id, *message)) return;
  if (chat_.on_message(player.id, *message)) return;
  if (hand_out(PLAYER_MESSAGES, *this, *message, player)) return;
  log_often(LogLevel::WARNING, "server", "nothing reads \"%s\" from link %d", {kind(), link});
}

// No game asks so much; but every command has its answer.
void GameServer::refuse_pace(const Player& player, const View<>& message) {
  if (kind_of(message) != Wire::Act::KIND) return;
  say<Wire::Result>(
      player.link,
      {{"rid", message["rid"]},
       {"result", CommandResult::refused("Too fast — wait a couple of seconds"_t).record()}});
}

void GameServer::on_ping(LinkId link, const View<Wire::Ping>& message) {
  if (message.has("rtt")) links_.note_rtt(link, message.num("rtt", -1));
  if (const auto session = sessions_.find(link);
      message.flag("touched") && session != sessions_.end())
    session->second->asked = clock().steady();
  say<Wire::Pong>(link, {{"now", time()}});
}

void GameServer::on_open(LinkId link) {
  guests_[link].since = clock().awake();
}

void GameServer::on_close(LinkId link) {
  guests_.erase(link);
  accounts_.checks.forget(link);
  leave(link);
}

void GameServer::leave(LinkId link) {
  const auto session = sessions_.find(link);
  if (session == sessions_.end()) return;
  Player* player = session->second;
  sessions_.erase(session);
  if (player->link != link) return;
  player->link = 0;
  player->account.set("seen", time());
  player->account_unsaved = true;
  grown_.insert(player);
  arena_->on_lost(player->id);
  chat_.on_lost();
  show(*player);
  log_often(LogLevel::PLAIN, "server", "%s has left, %d online",
            {player->account["name"], online()});
}

// ── Signing in ──────────────────────────────────────────────────────────────────────────────────

void GameServer::refuse(LinkId link, std::string_view kind, const View<>& error) {
  Dict refusal = error.copy();
  refusal.set("t", kind);
  send(link, refusal);
  if (++guests_[link].refusals < MOST_REFUSALS) return;
  log_often(LogLevel::WARNING, "server", "link %d failed to sign in too often and is dropped",
            {link});
  links_.close(link);
}

// One password a link at a time.
bool GameServer::begin_check(LinkId link, std::string_view kind) {
  Guest& guest = guests_[link];
  if (guest.checking) {
    refuse(link, kind, {{"error", "Too fast — wait a couple of seconds"_t.id()}});
    return false;
  }
  guest.checking = true;
  tell_standing(link);
  return true;
}

// False when the link has gone meanwhile.
bool GameServer::end_check(LinkId link) {
  const auto guest = guests_.find(link);
  if (guest == guests_.end()) return false;
  guest->second.checking = false;
  guest->second.signs_up.clear();
  tell_standing(link);
  return true;
}

void GameServer::tell_standing(LinkId link) {
  links_.set_standing(link, sessions_.contains(link) ? Standing::PLAYER
                            : guests_[link].checking ? Standing::SIGNS_IN
                                                     : Standing::STRANGER);
}

void GameServer::deny(LinkId link, std::string_view why) {
  say<Wire::Denied>(link, {{"why", why}});
  links_.close(link);
}

void GameServer::on_hello(LinkId link, const View<Wire::Hello>& message) {
  if (!message.record<Wire::SignUp>("reg").empty()) {
    if (begin_check(link, MessageKind::REGISTER)) tasks_.start(sign_up(link, message));
    return;
  }
  const std::string id = message.text("id");
  switch (accounts_.check(id, message.view("key"))) {
    case Accounts::Entry::REGISTER:
      return say<Wire::Register>(link, {});
    case Accounts::Entry::EXPIRED:
      return deny(link, "key");
    case Accounts::Entry::BANNED:
      return deny(link, "banned");
    case Accounts::Entry::WELCOME:
      // The whole world for each greeting: too many of them wait.
      if (pace_.take(id, 10)) return enter(link, *find(id), message, {});
      const auto earlier = put_off_.find(id);
      if (earlier != put_off_.end() && earlier->second.link != link)
        deny(earlier->second.link, "replaced");
      put_off_[id] = {link, message};
  }
}

void GameServer::greet_waiting() {
  for (const auto& [id, greeting] : std::exchange(put_off_, {})) {
    if (guests_.contains(greeting.link)) on_hello(greeting.link, greeting.hello);
  }
}

void GameServer::enter(LinkId link, Player& player, const View<Wire::Hello>& hello,
                       const std::string& key) {
  player.account.set("device", harmless(hello.view("device"), 60));
  player.account.set("os", harmless(hello.view("os"), 60));
  player.account.set("home", links_.address(link));
  guests_[link].key = sha256(key.empty() ? hello.view("key") : std::string_view(key));
  welcome(link, player, key);
}

Task<> GameServer::sign_up(LinkId link, View<Wire::Hello> hello) {
  const auto form = hello.record<Wire::SignUp>("reg");
  const std::string address = links_.address(link);
  if (!links_.is_local(link) && !new_accounts_.allows(address)) {
    end_check(link);
    refuse(link, MessageKind::REGISTER,
           {{"error", "Too many new players from your network — try again later"_t.id()}});
    co_return;
  }
  // Whoever has an admin's name has his right, so strangers cannot take it.
  if (accounts_.is_admin_name(form.view("name")) && !links_.is_local(link) &&
      accounts_.find_name(form.view("name")).empty()) {
    end_check(link);
    refuse(link, MessageKind::REGISTER, {{"error", "This name is taken"_t.id()}});
    co_return;
  }
  const std::string id = hello.text("id");
  guests_[link].signs_up = id;
  Accounts::Answer answer = co_await accounts_.sign_up(id, form, asker(link), time());
  if (answer.account.empty()) {
    if (end_check(link)) refuse(link, MessageKind::REGISTER, answer.error);
    co_return;
  }
  drop_older_tries(link, id);
  Player* player = find(id);
  if (!player) {
    player = &make_player(answer.account);
    new_accounts_.take(address);
  }
  player->account_unsaved = true;
  co_await saved();  // nobody signs up or in twice because of a crash
  if (end_check(link)) enter(link, *player, hello, answer.key);
}

// The same form came before, over links that have broken since: a late welcome there would throw
// this one out, as another device does.
void GameServer::drop_older_tries(LinkId link, const std::string& id) {
  std::vector<LinkId> older;
  for (const auto& [other, guest] : guests_) {
    if (other < link && guest.signs_up == id) older.push_back(other);
  }
  for (const LinkId other : older) links_.close(other);
}

void GameServer::on_login(LinkId link, const View<Wire::Login>& message) {
  // Nobody has a longer name, and all that wait for their check are compared by it.
  constexpr size_t LONGEST_NAME = 100;
  if (begin_check(link, MessageKind::LOGIN))
    tasks_.start(sign_in(link, first_characters(message.view("name"), LONGEST_NAME),
                         message.text("password")));
}

Task<> GameServer::sign_in(LinkId link, std::string name, std::string password) {
  const Accounts::Answer answer = co_await accounts_.sign_in(name, password, asker(link));
  if (!answer.account.empty()) {
    find(answer.account.text("id"))->account_unsaved = true;
    co_await saved();
  }
  if (!end_check(link)) co_return;
  if (answer.account.empty()) {
    refuse(link, MessageKind::LOGIN, answer.error);
    co_return;
  }
  say<Wire::LoginAnswer>(link, {{"id", answer.account["id"]}, {"key", answer.key}});
}

// The right password, too, may have to wait for wrong ones.
void GameServer::tell_delayed() {
  for (const auto& [link, seconds] : accounts_.checks.delayed()) {
    const auto guest = guests_.find(link);
    if (guest == guests_.end() || !guest->second.signs_up.empty()) continue;
    Dict note = I18n::err("Too many wrong passwords — yours is checked in %s"_t,
                          {MessageArg::duration(std::max(seconds, 1.0))})
                    .record()
                    .copy();
    note.merge({{"t", MessageKind::LOGIN}, {"waits", true}});
    send(link, note);
  }
}

// Who only looks at the form comes back by himself.
void GameServer::drop_idle_links() {
  const double now = clock().awake();
  std::vector<LinkId> idle;
  for (const auto& [link, guest] : guests_) {
    if (!sessions_.contains(link) && now - guest.since > SIGN_IN_SECONDS) idle.push_back(link);
  }
  for (const LinkId link : idle) links_.close(link);
}

void GameServer::welcome(LinkId link, Player& player, const std::string& key) {
  // A second device takes over: the first one hears why.
  if (player.link && player.link != link) {
    const LinkId old = std::exchange(player.link, 0);
    sessions_.erase(old);
    deny(old, "replaced");
  }
  // One session a link: another id signs the first one out.
  if (const auto before = sessions_.find(link);
      before != sessions_.end() && before->second != &player)
    leave(link);
  // What is due happens before the player looks; the welcome shows it all.
  player.link = 0;
  step(player);
  settle_changes(player);
  sessions_[link] = &player;
  tell_standing(link);
  player.link = link;
  player.asked = clock().steady();
  grown_.insert(&player);
  player.account_unsaved = true;
  player.core.admin = accounts_.is_admin(player.account);

  List people;
  Dict marches;
  for (Player* other : neighbours(player)) {
    people.add(shown_entry(*other));
    if (!other->shown_marches.list().empty()) marches.set(other->id, other->shown_marches);
  }
  const Cell home = player.core.home_cell;
  say<Wire::Welcome>(link, {{"key", key},
                            {"admin", player.core.admin},
                            {"now", time()},
                            {"settings", Dict{{"intro", false}, {"alarm_glow", 0.85}}},
                            {"duel", arena_->in_match(player.id)},
                            {"players", people},
                            {"marches", marches},
                            {"you", Edit<Wire::Home>{{"cell", List{home.x, home.y}}}},
                            {"state", player.core.state}});
  player.greeted = false;  // his chats follow
  keep_news(player);
  player.core.news = std::exchange(player.missed, {});
  arena_->on_back(player.id);
  show(player);
  log_often(LogLevel::PLAIN, "server", "%s is here, %d online", {player.account["name"], online()});
}

void GameServer::on_set_password(Player& player, const View<Wire::SetPassword>& message) {
  if (begin_check(player.link, MessageKind::PASSWORD))
    tasks_.start(change_password(player, player.link, message.text("password")));
}

Task<> GameServer::change_password(Player& player, LinkId link, std::string password) {
  const View<> problem =
      co_await accounts_.set_password(player.account, password, guests_[link].key, asker(link));
  Dict answer = problem.copy();
  answer.merge({{"t", MessageKind::PASSWORD}, {"ok", answer.empty()}});
  if (problem.empty()) {
    player.account_unsaved = true;
    co_await saved();  // the old one and its keys do not come back with a crash
  }
  if (end_check(link)) send(link, answer);
}

// ── Moderation ──────────────────────────────────────────────────────────────────────────────────

void GameServer::on_moderation(Player& admin, const View<Wire::Admin>& message) {
  const std::string command = message.text("cmd"), id = message.text("id");
  using Answer = Edit<Wire::AdminResult>;
  const auto answer = [&](const View<Wire::AdminResult>& result) {
    say<Wire::AdminReply>(admin.link, {{"cmd", command}, {"id", id}, {"r", result}});
  };
  if (!admin.core.admin)
    return answer(CommandResult::refused("You are not allowed to do this"_t).record());
  if (command == "players") {
    List rows;
    for (const auto& [other, player] : players_) {
      if (!player->bot)
        rows.add(Edit<Wire::PlayerRow>{{"id", other},
                                       {"name", player->account["name"]},
                                       {"banned", player->account.flag("banned")}});
    }
    return answer(Answer{{"ok", true}, {"players", rows}});
  }
  Player* player = find(id);
  if (!player || player->bot)
    return answer(CommandResult::refused("No player with this name."_t).record());
  if (command == "card") return answer(Answer{{"ok", true}, {"player", card_of(*player)}});
  if (command != "ban" && command != "unban")
    return answer(CommandResult::refused("Unknown command"_t).record());
  player->account.set("banned", command == "ban");
  player->account_unsaved = true;
  answer(Answer{{"ok", true}});
  if (command == "unban") return;
  if (player->link) deny(player->link, "banned");
  arena_->on_gone(id);
}

Edit<Wire::PlayerCard> GameServer::card_of(Player& player) {
  GameCore& core = player.core;
  const View<Account> account = player.account;
  const View<OtherPlayer> entry = entry_of(player);
  int64_t troops = 0;
  for (auto [id, count] : core.map("troops")) troops += count.whole();
  Edit<Wire::PlayerCard> card{
      {"id", player.id},
      {"name", entry["name"]},
      {"admin", core.admin},
      {"online", player.link != 0},
      {"seen", account.num("seen")},
      {"banned", account.flag("banned")},
      {"device", account.text("device") + ", " + account.text("os")},
      {"born", account.whole("year")},
      {"gender", account.text("gender")},
      {"joined", account.num("joined")},
      {"hq", entry["hq"]},
      {"power", Stats::power(core)},
      {"troops", troops},
      {"alliance", AllianceRules::joined(core) ? AllianceRules::alliance_name(core) : ""},
      {"buildings", buildings_of(core)}};
  if (account.whole("month") > 0) {
    card.set("birthday",
             fill("%04d-%02d-%02d", {account["year"], account["month"], account["day"]}));
  }
  card.set("gold", to_whole(core.res(Res::GOLD)));
  card.set("steel", to_whole(core.res(Res::STEEL)));
  card.set("oil", to_whole(core.res(Res::OIL)));
  card.set("diamonds", to_whole(core.res(Res::DIAMONDS)));
  return card;
}

}  // namespace kelbrin
