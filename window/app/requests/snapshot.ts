import { z } from "zod";
import { isRecord } from "../../../shared/is-record.ts";
import { readUndoable } from "../../ai-control/act/own-changes.ts";
import { fieldsOf, type Ops } from "../../ai-control/op.ts";
import { undoableAlerts } from "../../alerts/requests/handle.ts";
import { ensureMarketScreen, marketScreen, mayControl } from "../../market/handles/reach.ts";
import type { MarketSnapshot } from "../../market/handles/snapshot.ts";

/** A little less than the main process waits. If the screen opened after that, its change could not be undone. */
const SLOW_OPENING_MS = 9000;

/** The main process hands back what it was given here, and reads only whose charts have changed. */
const snapshot = z.custom<MarketSnapshot>(isRecord);

const chart = () => marketScreen()?.snapshot() ?? null;

readUndoable(() => ({ chart: chart(), alerts: undoableAlerts() }));

/** For the user's undo of what an AI did to the chart. */
export const SNAPSHOT_OPS: Ops = {
  /** With `opening` a change follows that would open the screen anyway; without a snapshot it couldn't be undone. */
  async chart_snapshot(request) {
    if (request.opening === true && mayControl(request)) await ensureMarketScreen(SLOW_OPENING_MS);
    return { snap: chart() };
  },

  /** `left` is the chart as the AI left it: what is no longer so stays. Without it all goes back. */
  async chart_restore(request) {
    const { snap, left } = fieldsOf(request, { snap: snapshot, left: snapshot.optional() });
    const { screen } = await ensureMarketScreen(SLOW_OPENING_MS);
    return { restored: screen.restore(snap, left) };
  },
};
