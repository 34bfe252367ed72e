/*
 * Shows the button that opens the catalogue of indicators, with the number of studies in the list
 * beside its name. With an empty list the number is left out of the visible text and of the spoken
 * label alike.
 */
import { t } from "../../../shared/i18n/t.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Icon } from "../../base/widgets/icons.tsx";
import { useMarketStudies } from "./context.tsx";
import { catalogueOpen } from "./open.ts";

export function StudiesButton() {
  const n = useMarketStudies().list.length;
  const name = t("Indikator");
  return (
    <Button
      kind="quiet"
      aria-haspopup="dialog"
      aria-label={n > 0 ? `${name}, ${t("{n} terpasang", { n })}` : name}
      onClick={() => catalogueOpen.set(true)}
    >
      <Icon name="studies" size={18} />
      <span className="mk-word">{name}</span> {n > 0 && <span className="mk-count">{n}</span>}
    </Button>
  );
}
