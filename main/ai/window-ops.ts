/** Operations on the window's controls. Each may wait for the user, who can be asked about it in the window. */
export const ACTING: ReadonlySet<string> = new Set(["ui_click", "ui_set", "ui_select", "ui_key"]);

/** They change the chart as it is shown. */
export const CHART_OPS: ReadonlySet<string> = new Set([
  "view_set",
  "indicator_add",
  "indicator_update",
  "indicator_remove",
  "layout_set",
  "style_set",
  "workspace_open",
]);

export const CHART_READS = ["view_get", "indicators", "layout_get", "style_get", "workspaces"];
