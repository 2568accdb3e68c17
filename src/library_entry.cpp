#include "src/library_entry.h"

#include "src/farm_animals.h"
#include "src/farm_belts.h"
#include "src/farm_fields.h"
#include "src/farm_hauler.h"
#include "src/farm_items.h"
#include "src/farm_shop.h"
#include "src/game/achievements.h"
#include "src/game/addon_models.h"
#include "src/game/advisor.h"
#include "src/game/album.h"
#include "src/game/auto_quality.h"
#include "src/game/avatar_models.h"
#include "src/game/avatar_view.h"
#include "src/game/avatars.h"
#include "src/game/bank.h"
#include "src/game/bench.h"
#include "src/game/boosts.h"
#include "src/game/bot_actions.h"
#include "src/game/buildings.h"
#include "src/game/butcher.h"
#include "src/game/canteen_models.h"
#include "src/game/cinematic.h"
#include "src/game/coffee_models.h"
#include "src/game/conveyor.h"
#include "src/game/coop.h"
#include "src/game/coop_ui.h"
#include "src/game/crop_field.h"
#include "src/game/customer.h"
#include "src/game/daily.h"
#include "src/game/decor.h"
#include "src/game/diner.h"
#include "src/game/events.h"
#include "src/game/farm_data.h"
#include "src/game/farm_hand.h"
#include "src/game/farm_sounds.h"
#include "src/game/farmhouse_model.h"
#include "src/game/fx_lod.h"
#include "src/game/game_log.h"
#include "src/game/ghost.h"
#include "src/game/gifts.h"
#include "src/game/grill_cook.h"
#include "src/game/grill_food.h"
#include "src/game/harvester.h"
#include "src/game/home_models.h"
#include "src/game/hotspot.h"
#include "src/game/hud.h"
#include "src/game/hud/messages/card_deck.h"
#include "src/game/hud/messages/lane_card.h"
#include "src/game/icon_models.h"
#include "src/game/icons.h"
#include "src/game/inbox.h"
#include "src/game/item.h"
#include "src/game/item_batch.h"
#include "src/game/joystick.h"
#include "src/game/lang.h"
#include "src/game/loading.h"
#include "src/game/machine.h"
#include "src/game/main.h"
#include "src/game/map_chunks.h"
#include "src/game/map_plot.h"
#include "src/game/map_scenery.h"
#include "src/game/market.h"
#include "src/game/menu.h"
#include "src/game/meta_ui.h"
#include "src/game/mini_map.h"
#include "src/game/missions.h"
#include "src/game/models.h"
#include "src/game/money.h"
#include "src/game/net.h"
#include "src/game/night_fx.h"
#include "src/game/pet.h"
#include "src/game/pet_models.h"
#include "src/game/pile.h"
#include "src/game/player.h"
#include "src/game/poultry_butcher.h"
#include "src/game/producer.h"
#include "src/game/qahwagi.h"
#include "src/game/region_goals.h"
#include "src/game/reports.h"
#include "src/game/save.h"
#include "src/game/schedule.h"
#include "src/game/security.h"
#include "src/game/sell_counter.h"
#include "src/game/service_models.h"
#include "src/game/services.h"
#include "src/game/sfx.h"
#include "src/game/shadow_cull.h"
#include "src/game/shared_map.h"
#include "src/game/sky.h"
#include "src/game/staff.h"
#include "src/game/supply.h"
#include "src/game/team_help.h"
#include "src/game/team_ui.h"
#include "src/game/tips.h"
#include "src/game/title_scene.h"
#include "src/game/trade_home.h"
#include "src/game/truck_depot.h"
#include "src/game/tutorial.h"
#include "src/game/ui.h"
#include "src/game/unlock_tile.h"
#include "src/game/updater.h"
#include "src/game/voice.h"
#include "src/game/wardrobe.h"
#include "src/game/water.h"
#include "src/game/wolves.h"
#include "src/game/world.h"
#include "src/game/zone.h"
#include "src/mowstead.h"

using namespace godot;

// Engine objects handed to the game are wrapped as their own classes only when these are known.
static const char *const ENGINE_CLASSES[] = {
    "ArrayMesh",
    "AudioEffectCapture",
    "AudioEffectFilter",
    "AudioEffectLowPassFilter",
    "AudioListener3D",
    "AudioServer",
    "AudioStreamGenerator",
    "AudioStreamGeneratorPlayback",
    "AudioStreamMicrophone",
    "AudioStreamOggVorbis",
    "AudioStreamPlayer",
    "AudioStreamPlayer3D",
    "AudioStreamWAV",
    "BaseMaterial3D",
    "BoxContainer",
    "BoxMesh",
    "Button",
    "CallbackTweener",
    "Camera3D",
    "CanvasLayer",
    "CapsuleMesh",
    "CenterContainer",
    "ColorRect",
    "Control",
    "CPUParticles2D",
    "CPUParticles3D",
    "Crypto",
    "Curve",
    "CylinderMesh",
    "DirAccess",
    "DirectionalLight3D",
    "DisplayServer",
    "ENetConnection",
    "ENetMultiplayerPeer",
    "ENetPacketPeer",
    "Engine",
    "Environment",
    "FileAccess",
    "FileDialog",
    "FlowContainer",
    "FontFile",
    "Geometry2D",
    "GeometryInstance3D",
    "GPUParticles3D",
    "Gradient",
    "GradientTexture2D",
    "GridContainer",
    "HBoxContainer",
    "HFlowContainer",
    "HSlider",
    "HashingContext",
    "HTTPClient",
    "HTTPRequest",
    "Image",
    "ImageTexture",
    "Input",
    "InputEvent",
    "InputEventKey",
    "InputEventMouseButton",
    "InputEventScreenDrag",
    "InputEventScreenTouch",
    "IntervalTweener",
    "IP",
    "JSON",
    "Label",
    "Label3D",
    "Light3D",
    "LineEdit",
    "MainLoop",
    "MarginContainer",
    "Material",
    "Mesh",
    "MeshInstance3D",
    "MethodTweener",
    "MultiMesh",
    "MultiMeshInstance3D",
    "MultiplayerAPI",
    "MultiplayerPeer",
    "Node",
    "Node3D",
    "Object",
    "OmniLight3D",
    "OS",
    "PacketPeerUDP",
    "Panel",
    "PanelContainer",
    "Performance",
    "PlaneMesh",
    "PrimitiveMesh",
    "PrismMesh",
    "ProceduralSkyMaterial",
    "ProjectSettings",
    "PropertyTweener",
    "QuadMesh",
    "RandomNumberGenerator",
    "RefCounted",
    "RegEx",
    "RegExMatch",
    "RenderingServer",
    "Resource",
    "ResourceLoader",
    "ResourceSaver",
    "SceneTree",
    "SceneTreeTimer",
    "Script",
    "ScrollContainer",
    "Shader",
    "ShaderMaterial",
    "Sky",
    "SphereMesh",
    "StandardMaterial3D",
    "StyleBoxEmpty",
    "StyleBoxFlat",
    "SubViewport",
    "SurfaceTool",
    "TextServer",
    "Texture2D",
    "TextureRect",
    "Theme",
    "Time",
    "Timer",
    "TorusMesh",
    "Translation",
    "TranslationServer",
    "Tween",
    "VBoxContainer",
    "VScrollBar",
    "Viewport",
    "ViewportTexture",
    "VisualInstance3D",
    "Window",
    "WorldEnvironment",
};

static void register_win_classes() {
    static const GDExtensionInstanceBindingCallbacks callbacks = {};
    for (const char *name : ENGINE_CLASSES) internal::register_engine_class(name, &callbacks);
}

// A base stands before its subclasses.
static void register_core_classes() {
    GDREGISTER_CLASS(Mowstead);
    GDREGISTER_CLASS(WalkerBrain);
    GDREGISTER_CLASS(WalkerCore);
    GDREGISTER_CLASS(ItemCore);
    GDREGISTER_CLASS(ItemBatchCore);
    GDREGISTER_CLASS(PileCore);
    GDREGISTER_CLASS(ZoneCore);
    GDREGISTER_CLASS(CashCore);
    GDREGISTER_CLASS(StackCore);
    GDREGISTER_CLASS(HaulerBrain);
    GDREGISTER_CLASS(WorkerBrain);
    GDREGISTER_CLASS(CustomerBrain);
    GDREGISTER_CLASS(CounterCore);
    GDREGISTER_CLASS(MachineCore);
    GDREGISTER_CLASS(TruckCore);
    GDREGISTER_CLASS(ConveyorCore);
    GDREGISTER_CLASS(ProducerCore);
    GDREGISTER_CLASS(PetCore);
    GDREGISTER_CLASS(FieldCore);
    GDREGISTER_CLASS(MoneyCore);
    GDREGISTER_CLASS(ShadowCullCore);
}

// People and what they carry. Walker is the base of many that follow.
static void register_people_classes() {
    GDREGISTER_CLASS(Walker);
    GDREGISTER_CLASS(Ahwa);
    GDREGISTER_CLASS(Canteen);
    GDREGISTER_CLASS(CashTile);
    GDREGISTER_CLASS(FarmSchedule);
    GDREGISTER_CLASS(Hauler);
    GDREGISTER_CLASS(Item);
    GDREGISTER_CLASS(ItemBatch);
    GDREGISTER_CLASS(MoneyStack);
    GDREGISTER_CLASS(Pet);
    GDREGISTER_CLASS(Pile);
    GDREGISTER_CLASS(Player);
    GDREGISTER_CLASS(Qahwagi);
    GDREGISTER_CLASS(StackCarrier);
    GDREGISTER_CLASS(Worker);
    GDREGISTER_CLASS(WorkerHomes);
    GDREGISTER_CLASS(Zone);
}

static void register_reward_classes() {
    GDREGISTER_CLASS(Achievements);
    GDREGISTER_CLASS(Boosts);
    GDREGISTER_CLASS(FarmAlbum);
    GDREGISTER_CLASS(FarmDaily);
    GDREGISTER_CLASS(FarmGifts);
    GDREGISTER_CLASS(MetaUI);
    GDREGISTER_CLASS(MiniMap);
    GDREGISTER_CLASS(Missions);
    GDREGISTER_CLASS(RegionGoals);
    GDREGISTER_CLASS(StarBadge);
}

// First the file-scope values of the game's sources, then its classes: registering may already read the values.
static void register_game_classes() {
    statics2_addon_models();
    statics2_canteen_models();
    statics2_coffee_models();
    statics2_icons();
    statics2_models();
    statics2_service_models();
    statics_avatars();
    statics_decor();
    statics_farm_data();
    statics_lang();
    statics_pet_models();
    statics_shared_map();
    statics_trade_home();
    statics_ui();
    statics_world();

    register_reward_classes();
    GDREGISTER_CLASS(AddonModels);
    GDREGISTER_CLASS(AvatarModels);
    GDREGISTER_CLASS(AvatarView);
    GDREGISTER_CLASS(Avatars);
    GDREGISTER_CLASS(BotActions);
    GDREGISTER_CLASS(Bench);
    GDREGISTER_CLASS(Buildings);
    GDREGISTER_CLASS(CanteenModels);
    GDREGISTER_CLASS(CardDeck);
    GDREGISTER_CLASS(CoffeeModels);
    GDREGISTER_CLASS(Decor);
    GDREGISTER_CLASS(FarmAdvisor);
    GDREGISTER_CLASS(FarmBank);
    GDREGISTER_CLASS(FarmData);
    GDREGISTER_CLASS(FarmTips);
    GDREGISTER_CLASS(FarmhouseModel);
    GDREGISTER_CLASS(GameLog);
    GDREGISTER_CLASS(GrillFood);
    GDREGISTER_CLASS(HomeModels);
    GDREGISTER_CLASS(Hotspot);
    GDREGISTER_CLASS(Hud);
    GDREGISTER_CLASS(IconModels);
    GDREGISTER_CLASS(Icons);
    GDREGISTER_CLASS(Joystick);
    GDREGISTER_CLASS(LaneCard);
    GDREGISTER_CLASS(Lang);
    GDREGISTER_CLASS(Loading);
    GDREGISTER_CLASS(Main);
    GDREGISTER_CLASS(Menu);
    GDREGISTER_CLASS(Models);
    GDREGISTER_CLASS(Net);
    GDREGISTER_CLASS(PetModels);
    GDREGISTER_CLASS(PrimStore);
    GDREGISTER_CLASS(Reports);
    GDREGISTER_CLASS(Save);
    GDREGISTER_CLASS(ServiceModels);
    GDREGISTER_CLASS(Sfx);
    GDREGISTER_CLASS(TitleScene);
    GDREGISTER_CLASS(TraderMarket);
    GDREGISTER_CLASS(Tutorial);
    GDREGISTER_CLASS(UI);
    GDREGISTER_CLASS(Updater);
    GDREGISTER_CLASS(Wardrobe);
    GDREGISTER_CLASS(World);
}

// After Walker, on which their workers stand.
static void register_station_classes() {
    GDREGISTER_CLASS(Conveyor);
    GDREGISTER_CLASS(CropField);
    GDREGISTER_CLASS(FarmHand);
    GDREGISTER_CLASS(Harvester);
    GDREGISTER_CLASS(Machine);
    GDREGISTER_CLASS(Producer);
    GDREGISTER_CLASS(StationWorker);
    GDREGISTER_CLASS(Butcher);
    GDREGISTER_CLASS(GrillCook);
    GDREGISTER_CLASS(PoultryButcher);
    GDREGISTER_CLASS(SupplyVan);
    GDREGISTER_CLASS(UnlockTile);
}

// Selling, upkeep, and the companions of the session.
static void register_business_classes() {
    statics_customer();
    statics_sell_counter();

    GDREGISTER_CLASS(CoopUI);
    GDREGISTER_CLASS(Customer);
    GDREGISTER_CLASS(DinerTables);
    GDREGISTER_CLASS(DinerWaiter);
    GDREGISTER_CLASS(FarmCoop);
    GDREGISTER_CLASS(FarmInbox);
    GDREGISTER_CLASS(FarmServices);
    GDREGISTER_CLASS(FarmWater);
    GDREGISTER_CLASS(Ghost);
    GDREGISTER_CLASS(RoadLights);
    GDREGISTER_CLASS(SellCounter);
    GDREGISTER_CLASS(ServiceWorker);
    GDREGISTER_CLASS(MapChunks);
    GDREGISTER_CLASS(MapPlot);
    GDREGISTER_CLASS(MapScenery);
    GDREGISTER_CLASS(SharedMap);
    GDREGISTER_CLASS(TeamHelp);
    GDREGISTER_CLASS(TeamUI);
    GDREGISTER_CLASS(TradeHome);
    GDREGISTER_CLASS(TruckDepot);
    GDREGISTER_CLASS(VoiceChat);
    GDREGISTER_CLASS(WaterWorker);
}

// What comes over the land: weather, night, raids and events, and what keeps it cheap to draw.
static void register_land_classes() {
    GDREGISTER_CLASS(AutoQuality);
    GDREGISTER_CLASS(Cinematic);
    GDREGISTER_CLASS(FarmEvents);
    GDREGISTER_CLASS(FarmSecurity);
    GDREGISTER_CLASS(FarmSky);
    GDREGISTER_CLASS(FarmSounds);
    GDREGISTER_CLASS(FarmWolves);
    GDREGISTER_CLASS(FxLod);
    GDREGISTER_CLASS(Guard);
    GDREGISTER_CLASS(NightFx);
    GDREGISTER_CLASS(ShadowCull);
    GDREGISTER_CLASS(Thief);
}

void init(ModuleInitializationLevel level) {
    if (level != MODULE_INITIALIZATION_LEVEL_SCENE) return;
    register_win_classes();
    register_core_classes();
    register_people_classes();
    register_game_classes();
    register_station_classes();
    register_business_classes();
    register_land_classes();
}

void uninit(ModuleInitializationLevel level) {
    if (level == MODULE_INITIALIZATION_LEVEL_SCENE) Mowstead::release_poses(); // of people who were there to the end
}

GDExtensionBool mowstead_init(GDExtensionInterfaceGetProcAddress get_proc_address, GDExtensionClassLibraryPtr library,
                              GDExtensionInitialization *initialization) {
    GDExtensionBinding::InitObject entry(get_proc_address, library, initialization);
    entry.register_initializer(init);
    entry.register_terminator(uninit);
    entry.set_minimum_library_initialization_level(MODULE_INITIALIZATION_LEVEL_SCENE);
    return entry.init();
}
