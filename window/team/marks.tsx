/*
 * Supplies the small marks by which team screens show who acted: a role's icon, its icon with its
 * name, the tag for work done by the app, and a countdown text.
 */
import { t } from "../../shared/i18n/t.ts";
import { useNow } from "../base/clocks.ts";
import { Icon } from "../base/widgets/icons.tsx";
import { isActor, teamRoleName } from "./roles.ts";
import { minutesSecondsText } from "./texts.ts";
import "./marks.css";

type MarkState = "now" | "ok" | "no" | "warn" | "skip" | "pending";

/**
 * A state just adds a class, such as `team-mark-no` for "no". A role that `isActor` rejects keeps
 * its span and title but gets no icon, as there may be none by that name.
 */
export const TeamRoleIcon = ({ role, state }: { role: string; state?: MarkState }) => (
  <span className={`team-mark ${state ? `team-mark-${state}` : ""}`} title={teamRoleName(role)} aria-hidden="true">
    {isActor(role) && <Icon name={`r-${role}`} size={15} />}
  </span>
);

export const RoleName = ({ role }: { role: string }) => (
  <span className="team-role">
    <TeamRoleIcon role={role} />
    {teamRoleName(role)}
  </span>
);

export const AutomaticTag = () => (
  <span className="team-automatic" title={t("Dikerjakan aplikasi, bukan AI")}>
    {t("otomatis")}
  </span>
);

/** A hook: minutes and seconds until then. */
export const useTimeLeft = (until: number): string => minutesSecondsText(until - useNow());
