"""Timed events: when they run, what scores, what they give. Item ids are those of the player's bag."""

EVENTS = {
    "marauders": dict(
        name="Raider hunt",
        about="Raider camps have spread over the map. Every camp you destroy and every general you beat "
              "brings points; points bring crates.",
        how="Destroy raider camps on the world map",
        icon="icon.png", order=10, block="points",
        schedule=dict(weekdays=[5, 6, 0]),
        go=dict(page="screen.world", label="To the map", params={}),
        points=dict(camp_win=20, raid_win=40, rally_win=60, rally_join=30, gathered=5),
        goals=[[100, dict(gold_10k=2, speed_5m=5)], [300, dict(chest_common=3, steel_10k=2)],
               [700, dict(chest_rare=2, speed_1h=2)], [1500, dict(chest_rare=4, recruit_token=2)],
               [3000, dict(recruit_elite=1, diamonds_50=2)]],
    ),
    "drill": dict(
        name="Combat training",
        about="Headquarters checks a different branch of service every day. Points count until "
              "midnight; collect the rewards before then.",
        how="Carry out the task of the day, Monday to Thursday",
        icon="icon.png", order=20, block="daily_themes",
        schedule=dict(weekdays=[1, 2, 3, 4]),
        themes={
            "1": dict(name="Builders' day", points=dict(build_done=30, speedups=5, collect=2)),
            "2": dict(name="Scientists' day", points=dict(research_done=40, speedups=5, donates=5)),
            "3": dict(name="Recruits' day", points=dict(trained=1, healed=1, recruit_normal=15, recruit_elite=60)),
            "4": dict(name="Heroes' day", points=dict(hero_levels=20, hero_stars=60, conquest_win=25)),
        },
        goals=[[50, dict(gold_10k=1, speed_5m=3)], [150, dict(chest_common=2, xp_1k=2)],
               [400, dict(chest_rare=1, speed_1h=2)], [900, dict(chest_hero=1, diamonds_50=1)]],
    ),
    "muster": dict(
        name="Morning muster",
        about="Report for duty every day. A missed day costs nothing: the next reward waits for you.",
        how="Open the game every day",
        icon="icon.png", order=30, block="login_streak",
        schedule=dict(weekdays=[1, 2, 3, 4, 5, 6, 0]),
        rewards=[dict(gold_10k=2), dict(speed_5m=6), dict(steel_10k=2, oil_10k=1), dict(recruit_token=1),
                 dict(speed_1h=3), dict(chest_rare=2), dict(recruit_elite=1, diamonds_50=1)],
    ),
}
