/*
 * Checks the report of a running routine and hands it to `routineProgress`, whose result is the
 * answer.
 */
import { z } from "zod";
import { routineStep } from "../../../shared/routines.ts";
import { fieldsOf, type Ops } from "../../ai-control/op.ts";
import { routineProgress } from "../../routines/play.ts";

/**
 * Unfit counts become 0 and an unfit `done` is dropped, so these alone don't make a report fail;
 * an unfit `name`, `step` or `failed` does.
 */
const REPORT = {
  name: z.string(),
  at: z.number().catch(0),
  of: z.number().catch(0),
  step: routineStep.optional(),
  failed: z.string().optional(),
  done: z.literal(true).optional().catch(undefined),
};

export const ROUTINE_OPS: Ops = { routine_progress: (request) => routineProgress(fieldsOf(request, REPORT)) };
