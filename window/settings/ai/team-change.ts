import type { TeamSettings } from "../../../shared/settings.ts";
import type { TeamRole } from "../../../shared/team.ts";
import { useSave } from "../use-save.ts";

type TeamChange = (changed: (now: TeamSettings) => Partial<TeamSettings>) => void;

export function useTeamChange(): [change: TeamChange, error: string | undefined] {
  const { save, error } = useSave();
  return [(changed) => void save(({ team }) => ({ team: { ...team, ...changed(team) } })), error];
}

/** The usual choices, and the stored one if it isn't among them. */
export const withStored = (usual: number[], stored: number): number[] =>
  [...new Set([...usual, stored])].sort((a, b) => a - b);

/** Without a model the role follows the preset. */
export function withModel(models: TeamSettings["models"], role: TeamRole, model: string): TeamSettings["models"] {
  const { [role]: _before, ...others } = models;
  return model ? { ...others, [role]: model } : others;
}
