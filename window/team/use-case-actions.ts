import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { isLineFault } from "../../shared/refusals/refusals.ts";
import { failed, type IpcResult, type Problem } from "../../shared/result.ts";
import { asksForAccount } from "../account/choice.ts";
import { useApp } from "../base/app-context.ts";
import { callTool } from "../base/data/call-tool.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { whyHeld } from "../base/state/held-presses.ts";
import { type ShownCase, sameAgain } from "./cases.ts";
import { reloadTeam } from "./use-team-board.ts";

export interface CaseActions {
  busy: boolean;
  /** The cases that are being cancelled. Whatever else is under way holds no other cancel up. */
  cancelling: readonly number[];
  /** Why the last action failed; one for each case of a run of cancels. */
  errors: readonly string[];
  execute(id: number): void;
  cancel(ids: readonly number[]): void;
  retry(one: ShownCase): void;
}

type Step = () => Promise<IpcResult<unknown>>;

/**
 * What the user does to cases. A failure is told until the next action, or until another case, or its next status, is shown.
 */
export function useCaseActions(shown: ShownCase | undefined, select: (id: number) => void): CaseActions {
  const { mode, connected } = useApp();
  const live = mode === "LIVE";
  const account = useAccountKey();
  const [opens, setOpens] = useState(false);
  const [cancelling, setCancelling] = useState<readonly number[]>([]);
  const [errors, setErrors] = useState<readonly Problem[]>([]);
  const of = shown && `${shown.id} ${shown.status}`;
  const [errorsOf, setErrorsOf] = useState(of);
  if (errorsOf !== of) {
    setErrorsOf(of);
    setErrors([]);
  }
  const [wasConnected, setWasConnected] = useState(connected);
  if (wasConnected !== connected) {
    setWasConnected(connected);
    // That MT5 is away is no longer true, but its user must still see that their press came to nothing.
    const inVain = { error: t("MT5 terputus saat Anda menekan tombol itu. Tekan lagi kalau masih mau.") };
    if (connected) setErrors((before) => before.map((problem) => (isLineFault(problem.why) ? inVain : problem)));
  }

  async function act(steps: readonly Step[], show: (isUnderWay: boolean) => void): Promise<void> {
    const held = whyHeld();
    if (held !== undefined) return setErrors([{ error: held }]);
    show(true);
    setErrors([]);
    const take = async (step: Step) => {
      const answer = await step().catch(failed);
      if (!answer.ok) setErrors((before) => [...before, answer]);
      reloadTeam();
    };
    await Promise.all(steps.map(take));
    show(false);
  }

  const opening = (step: Step) => asksForAccount() || act([step], setOpens);

  function cancel(ids: readonly number[]): Promise<void> {
    const steps = ids.map((id) => () => callTool("cancel_team_case", { id }));
    return act(steps, (isUnderWay) =>
      setCancelling((before) => (isUnderWay ? [...before, ...ids] : before.filter((id) => !ids.includes(id)))),
    );
  }

  async function openAgain(one: ShownCase): Promise<IpcResult<unknown>> {
    // Outside LIVE the main process simulates every new case by itself.
    const simulated = one.simulated && live && { simulated: true };
    const answer = await callTool("open_team_case", { ...sameAgain(one), account, ...simulated });
    if (answer.ok && answer.data && "id" in answer.data) select(answer.data.id);
    return answer;
  }

  return {
    busy: opens || cancelling.length > 0,
    cancelling,
    errors: [...new Set(errors.map(({ error }) => error))],
    execute: (id) => void opening(() => callTool("execute_team_case", { id })),
    cancel: (ids) => void cancel(ids),
    retry: (one) => void opening(() => openAgain(one)),
  };
}
