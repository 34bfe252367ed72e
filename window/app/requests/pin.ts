import { z } from "zod";
import { t } from "../../../shared/i18n/t.ts";
import { fieldsOf, type Ops } from "../../ai-control/op.ts";
import { requirePin, WORK_REASONS } from "../../pin/state.ts";

export const PIN_OPS: Ops = {
  /** The main process looks by itself whether the PIN was given. */
  async pin_ask(request) {
    const { for: whose } = fieldsOf(request, { for: z.enum(["team", "terminal"]) });
    return { given: await requirePin(t(WORK_REASONS[whose]), true) };
  },
};
