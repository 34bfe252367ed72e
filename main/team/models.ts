import type { TeamSettings } from "../../shared/settings.ts";
import type { TeamRole } from "../../shared/team.ts";
import { MODEL_OK } from "../ai-clients/claude-cli.ts";

const PRESET_MODELS: Record<TeamSettings["preset"], Record<TeamRole, string>> = {
  hemat: { analyst: "haiku", challenger: "haiku", risk: "haiku", guard: "haiku", reviewer: "haiku" },
  seimbang: { analyst: "sonnet", challenger: "haiku", risk: "haiku", guard: "haiku", reviewer: "haiku" },
  teliti: { analyst: "opus", challenger: "sonnet", risk: "opus", guard: "sonnet", reviewer: "sonnet" },
};

export function modelFor({ preset, models }: Pick<TeamSettings, "preset" | "models">, role: TeamRole): string {
  const own = models[role]?.trim() ?? "";
  return MODEL_OK.test(own) ? own : PRESET_MODELS[preset][role];
}
