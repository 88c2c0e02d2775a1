/*
 * Manages the routes of the talk: switching, creating, copying, deleting and editing them. Most
 * changes leave as commands, while creating a route goes through a panel callback. The name of a
 * new route lives in the panel, whereas the settings form keeps its fields and its open flag in
 * the local state handed down by the parent. Actions on a route and the settings form appear only
 * while there is an active route.
 */
import type { StageRoute } from "@velmora/format";
import { View } from "react-native";
import { stageStyles } from "../../controls/themeStyles";
import type { Control } from "./control";
import type { PanelPart } from "./panelProps";
import type { TabProps } from "./panelState";
import { ChipStrip, ControlButton, ControlRow, PanelCard, PanelInput } from "./parts";

export function RouteCard({ panel, local }: TabProps) {
  const { activeRoute, onOpenAiPresentation } = panel;
  // A stage without a routes list is treated as having none, so the title shows 0 and the strip is
  // empty.
  const routes = panel.stage.routes ?? [];
  const buttons: Control[] = [
    {
      label: "AI 路线",
      icon: "ai",
      accessibilityLabel: "AI 生成演说路线",
      testID: "jor-stage-ai-route-btn",
      shown: Boolean(onOpenAiPresentation) && !panel.readonly,
      // The button is shown only when the handler exists, but that check does not narrow the type
      // inside this closure, hence the optional call.
      run: () => onOpenAiPresentation?.(),
    },
    {
      label: panel.showNewRouteInput ? "收起" : "+ 新路线",
      testID: "jor-stage-new-route-toggle",
      run: panel.onToggleNewRouteInput,
    },
    ...(activeRoute ? routeActions(activeRoute, routes.length, local) : []),
  ];
  // Each label ends with the number of scenes in the route, so a route named Demo with 5 scenes
  // reads "Demo (5)".
  const chips = routes.map<Control>(({ id, name, sceneIds }) => ({
    label: `${name} (${sceneIds.length})`,
    testID: `jor-stage-route-chip-${id}`,
    selected: id === activeRoute?.id,
    unlocked: true,
    disabled: panel.busy,
    // Pressing the chip of the active route stops at the comparison and sends no command.
    run: () =>
      id !== activeRoute?.id && panel.onDispatchCommand({ type: "route.activate", routeId: id }),
  }));

  return (
    <PanelCard panel={panel} title={`演说路线（${routes.length}）`}>
      <ControlRow panel={panel} controls={buttons} />
      <ChipStrip panel={panel} controls={chips} />
      {panel.showNewRouteInput && <NewRoute panel={panel} />}
      {local.settings.open && activeRoute && (
        <RouteSettings panel={panel} local={local} routeId={activeRoute.id} />
      )}
    </PanelCard>
  );
}

/**
 * Builds the buttons that need a route to act on. Delete is hidden when routeCount is 1, so the
 * last route cannot be removed from here, and it asks for confirmation before its command.
 */
function routeActions(
  { id: routeId, name }: StageRoute,
  routeCount: number,
  { settings, setSettings }: TabProps["local"],
): Control[] {
  return [
    {
      label: settings.open ? "收起设置" : "编辑路线",
      testID: "jor-stage-rename-route-toggle",
      selected: settings.open,
      // Flips only the open flag; the field texts are carried over, so collapsing the form does
      // not discard them.
      run: () => setSettings({ ...settings, open: !settings.open }),
    },
    {
      label: "复制路线",
      testID: "jor-stage-duplicate-route-btn",
      command: { type: "route.duplicate", routeId, name: `${name}（副本）` },
    },
    {
      label: "删路线",
      testID: "jor-stage-delete-route-btn",
      look: "destructive",
      shown: routeCount > 1,
      confirm: {
        title: "删除当前路线",
        description: `确定要删除路线「${name}」吗？路线内的独立分镜仍会进入备选池。`,
        confirmLabel: "确认删除路线",
      },
      command: { type: "route.delete", routeId },
    },
  ];
}

/**
 * The field accepts any text, but the create button stays disabled until the name contains more
 * than spaces.
 */
function NewRoute({ panel }: PanelPart) {
  const { row, fill } = stageStyles(panel.theme);
  return (
    <View style={row}>
      <PanelInput
        panel={panel}
        testID="jor-stage-new-route-input"
        placeholder="输入新路线名称（如「3 分钟高管版」）"
        value={panel.newRouteName}
        onChangeText={panel.onChangeNewRouteName}
        style={fill}
      />
      <ControlButton
        panel={panel}
        control={{
          label: "创建",
          testID: "jor-stage-create-route-confirm",
          look: "primary",
          disabled: !panel.newRouteName.trim(),
          run: panel.onCreateRoute,
        }}
      />
    </View>
  );
}

/**
 * Edits all three values as strings and converts them only on saving, so a half-typed number can
 * stay in the field. The save button is disabled while the trimmed name is empty.
 */
function RouteSettings({
  panel,
  local: { settings, setSettings },
  routeId,
}: TabProps & { routeId: string }) {
  const { stack, row, fill } = stageStyles(panel.theme);
  const name = settings.name.trim();
  // Supplies the props common to the three inputs. Since setSettings receives a whole object, the
  // spread is what keeps the other two fields and the open flag.
  const field = (key: "name" | "audience" | "minutes") => ({
    panel,
    value: settings[key],
    onChangeText: (text: string) => setSettings({ ...settings, [key]: text }),
  });

  // Sends the three values in one command and closes the form only if the result is truthy.
  // Otherwise it stays open with the typed texts.
  async function save() {
    // parseInt reads leading digits, so "12.5" gives 12 and "15 min" gives 15. An empty field
    // gives NaN, which becomes null on the next line, as do "0" and "-3".
    const minutes = Number.parseInt(settings.minutes, 10);
    const targetMinutes = Number.isFinite(minutes) && minutes > 0 ? minutes : null;
    const audience = settings.audience.trim();
    if (
      await panel.onDispatchCommand({
        type: "route.rename",
        routeId,
        name,
        audience,
        targetMinutes,
      })
    ) {
      setSettings({ ...settings, open: false });
    }
  }

  return (
    <View style={stack}>
      <PanelInput {...field("name")} testID="jor-stage-rename-route-input" placeholder="路线名称" />
      <View style={row}>
        <PanelInput
          {...field("audience")}
          testID="jor-stage-rename-route-audience"
          placeholder="目标听众（可选）"
          style={fill}
        />
        <PanelInput
          {...field("minutes")}
          testID="jor-stage-rename-route-minutes"
          placeholder="目标分钟"
          inputMode="numeric"
          style={{ width: 104 }}
        />
      </View>
      <ControlRow
        panel={panel}
        controls={[
          {
            label: "保存路线",
            testID: "jor-stage-rename-route-save",
            look: "primary",
            disabled: !name,
            run: save,
          },
        ]}
      />
    </View>
  );
}
