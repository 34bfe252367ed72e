import type { Ops } from "../../ai-control/op.ts";
import { redrawn } from "../../ai-control/waits.ts";
import { analyticScreen } from "../../figures/analytic-screen.ts";

/** The account that its user had chosen there. */
let chosen = "";

export const ANALYTIC_OPS: Ops = {
  /** The open Analytic screen is printed next: with the active account's figures, as they are now, or not at all. */
  async analytic_anew() {
    chosen = analyticScreen()?.choice ?? "";
    analyticScreen()?.choose("");
    await redrawn();
    const screen = analyticScreen();
    if (!screen) throw new Error("the Analytic screen is not open any more; try again");
    const problem = (await screen.reload()).find((error) => error !== undefined);
    if (problem) throw problem;
    return {};
  },
  async analytic_printed() {
    analyticScreen()?.choose(chosen);
    return {};
  },
};
