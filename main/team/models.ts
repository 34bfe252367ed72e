/*
 * Picks a role's model: the user's own entry, trimmed, if MODEL_OK accepts it, and otherwise the
 * preset's.
 */
import { MODEL_OK } from "../../shared/ai-clients.ts";
import { TEAM_MODEL_PRESETS, type TeamSettings } from "../../shared/settings.ts";
import type { TeamRole } from "../../shared/team.ts";

export function modelFor({ preset, models }: Pick<TeamSettings, "preset" | "models">, role: TeamRole): string {
  const own = models[role]?.trim() ?? "";
  return MODEL_OK.test(own) ? own : TEAM_MODEL_PRESETS[preset][role];
}
