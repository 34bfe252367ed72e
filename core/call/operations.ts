import type { UiControl, UiPermissionKind } from "../../shared/settings.ts";

interface Operation {
  /** How far an AI must be let into the window for it; "off" is for what doesn't touch the window. */
  needs: UiControl;
  /** The permission that it takes. Clicks and keys have none of their own: the control that they reach has one. */
  kind?: UiPermissionKind;
}

const READS: Operation = { needs: "view" };
const POINTS: Operation = { needs: "guide" };
const ON_CONTROL: Operation = { needs: "act" };
const ON_CHART: Operation = { needs: "act", kind: "chart" };

/** Every operation of the window and the desktop that tools can ask for. What is missing here, nobody may do. */
const OPERATIONS = {
  notify: { needs: "off" },
  settings_get: { needs: "off" },
  ui_actions: { needs: "off" },
  routine_progress: { needs: "off" },

  ui_state: READS,
  screenshot: READS,
  ui_tree: READS,
  ui_find: READS,
  ui_wait: READS,
  view_get: READS,
  indicators: READS,
  layout_get: READS,
  style_get: READS,
  workspaces: READS,

  ui_highlight: POINTS,
  ui_scroll: POINTS,
  open_screen: POINTS,
  export_pdf: POINTS,

  ui_click: ON_CONTROL,
  ui_set: ON_CONTROL,
  ui_select: ON_CONTROL,
  ui_key: ON_CONTROL,

  view_set: ON_CHART,
  indicator_add: ON_CHART,
  indicator_update: ON_CHART,
  indicator_remove: ON_CHART,
  layout_set: ON_CHART,
  style_set: ON_CHART,
  workspace_open: ON_CHART,
  workspace_save: ON_CHART,

  settings_set: { needs: "act", kind: "look" },
} satisfies Record<string, Operation>;

export const operationOf = (op: string): Operation | undefined =>
  Object.hasOwn(OPERATIONS, op) ? OPERATIONS[op as keyof typeof OPERATIONS] : undefined;

/** Whether the operation uses a control, and so may have to wait for the user's answer in the window. */
export const onControl = (op: string): boolean => operationOf(op) === ON_CONTROL;

/** Whether the operation changes the chart, or an arrangement of it that the user has saved. */
export const onChart = (op: string): boolean => operationOf(op) === ON_CHART;
