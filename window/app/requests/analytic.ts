import type { Ops } from "../../ai-control/op.ts";
import { redrawn } from "../../ai-control/waits.ts";
import { analyticScreen } from "../../figures/analytic-screen.ts";

export const ANALYTIC_OPS: Ops = {
  /** The open Analytic screen is printed next: with the active account's figures, as they are now, or not at all. */
  async analytic_anew() {
    analyticScreen()?.choose("");
    await redrawn();
    const screen = analyticScreen();
    if (!screen) throw new Error("the Analytic screen is not open any more; try again");
    const problem = (await screen.reload()).find((error) => error !== undefined);
    if (problem) throw problem;
    return {};
  },
};
