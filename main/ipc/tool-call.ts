/*
 * Answers the window's tool calls. A handful of "ui:" names go straight to ai or to a clicked
 * order; the rest go to the development calls, if there are any, and then to the tools service.
 * Each request first passes shell.whileLocked, which decides when answer runs and with which
 * arguments.
 */
import { z } from "zod";
import { CH } from "../../shared/channels.ts";
import { failed, type IpcResult } from "../../shared/result.ts";
import { UI_SOURCES } from "../../shared/settings.ts";
import { keyOf } from "../ai/ai-key.ts";
import type { Program } from "../program.ts";
import { attributed } from "./by-click.ts";
import type { CallTool } from "./call-report.ts";
import { clickedOrder } from "./clicked-order.ts";
import { developmentCalls } from "./development-calls.ts";
import { attempt, type Ipc } from "./ipc.ts";

/** The AI that the bar is about whose button was pressed. */
const whoseWork = z.object({ by: z.enum(UI_SOURCES).optional(), session: z.string().optional() });
/**
 * As whoseWork, with a flag that is handed on to ai.settle as it came.
 */
const settledWork = whoseWork.extend({ lapsed: z.boolean().optional() });
const stoppedTasks = z.object({ tasks: z.array(z.int()), goes_on: z.boolean() });
const whichAi = z.object({ who: z.string() });

/** The window may call every tool, the sending ones too: its calls are the user's, unless an AI's click set them off. */
export function registerToolCallIpc(ipc: Ipc, shell: Program): void {
  const { ai, switches, log } = shell;
  const plain: CallTool = async (name, args) => {
    // A service that can't be had becomes a failed result through the catch; the "error" key tells
    // it from a real host.
    const host = await shell.service("tools").catch(failed);
    return "error" in host ? host : host.call(name, args);
  };
  const call = attributed(plain, { called: ai.called, log });
  // Gets plain rather than call, so what it runs through that isn't attributed to an AI.
  const development = switches.uiScript === undefined ? undefined : developmentCalls(shell, plain);

  const answer = async (name: unknown, args: unknown, actor: unknown): Promise<IpcResult> => {
    if (name === "ui:resume") return attempt(() => ai.resume(whichAi.parse(args).who));
    if (name === "ui:undo") {
      // Undo may come without arguments: null becomes {}, by stays undefined, and ai.undo is then
      // called without a key.
      const { by, session } = whoseWork.parse(args ?? {});
      return attempt(() => ai.undo(by && keyOf(by, session)));
    }
    if (name === "ui:undo-offers") return attempt(() => ai.undoOffers());
    if (name === "ui:settle") {
      const { by, session, lapsed } = settledWork.parse(args);
      // Without by there is no key to settle, so nothing is called and the attempt still succeeds.
      return attempt(() => by && ai.settle(keyOf(by, session), lapsed));
    }
    if (name === "ui:order") return attempt(async () => clickedOrder(await shell.service("runtime"), args, actor));
    if (name === "ui:stopped-task") {
      const { tasks, goes_on } = stoppedTasks.parse(args);
      return attempt(() => ai.answerStop(tasks, goes_on));
    }
    if (name === "ui:stop") return attempt(() => ai.stop(whichAi.parse(args).who));
    // The tool is called only if development is off or gives null or undefined.
    return (await development?.(String(name), args)) ?? shell.offers.ofWindow(name, args, call(name, args, actor));
  };
  // The inner args hide the outer ones on purpose: answer must work with what whileLocked hands
  // on.
  ipc.handle(CH.toolCall, (name, args, actor) =>
    shell.whileLocked.tool(name, args, (args) => answer(name, args, actor)),
  );
}
