/*
 * Hands the fields of a progress request to `routineProgress`, in the shape that `REPORT` sets.
 */
import { z } from "zod";
import { routineProgress } from "../../routines/play.ts";
import { fieldsOf, type Ops } from "./op.ts";

/**
 * A missing or malformed `at` or `of` becomes 0, and a `done` other than true becomes undefined.
 */
const REPORT = {
  name: z.string(),
  at: z.number().catch(0),
  of: z.number().catch(0),
  text: z.string().optional(),
  failed: z.string().optional(),
  done: z.literal(true).optional().catch(undefined),
};

export const ROUTINE_OPS: Ops = { routine_progress: (request) => routineProgress(fieldsOf(request, REPORT)) };
