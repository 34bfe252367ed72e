/*
 * Shows one account as a button that opens and closes the settings form below it. The form stays
 * mounted while closed and is merely hidden, so its state outlives a closing. Apart from the
 * button, two effects set whether it is open: one looks at `open` and unsaved input, the other at
 * the place wanted in the settings.
 */
import { useEffect, useId, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import type { AccountView } from "../../shared/status.ts";
import { AccountChip, AccountStateTag, AccountWho } from "../account/widgets.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { endOfPlaces } from "../slip/to-limit.ts";
import { AccountForm } from "./account-form.tsx";
import { hasUnsavedName } from "./account-name.ts";
import { isChanged, unsentOwnLimits } from "./own-limits.ts";
import { useSettings } from "./use-settings.ts";
import "./account-card.css";

interface AccountCardProps {
  a: AccountView;
  isActive: boolean;
  /** Whether it shows its settings by itself. */
  open: boolean;
}

export function AccountCard({ a, isActive, open }: AccountCardProps) {
  const id = useId();
  const [expanded, setExpanded] = useState(open);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is there as it opens
  useEffect(() => {
    // Input that waits to be saved opens the card even when `open` is false, so that it isn't
    // overlooked. Otherwise this closes it again.
    const left = unsentOwnLimits.left(a.key).get();
    setExpanded(open || hasUnsavedName(a) || (left !== undefined && isChanged(left)));
  }, [open, a.key]);
  const { wanted } = useSettings();
  useEffect(() => {
    // This effect runs after the one above, so on mounting a wanted field of this account wins
    // over `open` being false. It opens and never closes.
    if (wanted?.place.endsWith(endOfPlaces(a.key))) setExpanded(true);
  }, [wanted, a.key]);
  return (
    <div className="account-card">
      <button type="button" aria-expanded={expanded} aria-controls={id} onClick={() => setExpanded(!expanded)}>
        <AccountChip a={a} />
        <AccountWho a={a} />
        {isActive && (
          <span className="settings-tag" data-tone="on">
            {t("Aktif")}
          </span>
        )}
        <AccountStateTag a={a} />
        <Icon name="caret" size={14} />
      </button>
      <div id={id} hidden={!expanded}>
        <AccountForm a={a} isActive={isActive} />
      </div>
    </div>
  );
}
