import { t } from "../../../shared/i18n/t.ts";
import { SettingsSection } from "../section.tsx";
import { EmergencyStop } from "./emergency-stop.tsx";

/** What holds the orders that AIs make. */
export function TerminalOrdersSection() {
  return (
    <SettingsSection title={t("Order dari AI di Terminal")}>
      <EmergencyStop />
    </SettingsSection>
  );
}
