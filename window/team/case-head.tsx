/*
 * Renders the head of one case: its symbol and number, its time span or running clock, and the
 * request that started it. The request exists in two forms here: what is displayed goes through
 * `useAsShown`, while the copy button gets the text as the case holds it.
 */
import { useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { stripSymbolSuffix } from "../account/account.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { useNow } from "../base/clocks.ts";
import { dayClockText } from "../base/format.ts";
import { useCopied } from "../base/widgets/use-copied.ts";
import type { ShownCase } from "./cases.ts";
import { minutesSecondsText, oneLine, shortened } from "./texts.ts";

/**
 * A trigger that none of the comparisons names falls through to the label for a request by way of
 * AI.
 */
function triggerText(trigger: string): string {
  if (trigger === "user") return t("Permintaan Anda");
  if (trigger === "task") return t("Tugas terjadwal");
  if (trigger === "alert") return t("Alert terpicu");
  return trigger === "watch" ? t("Dari Pantau") : t("Permintaan lewat AI");
}

function CopyLink({ text }: { text: string }) {
  // The label compares the copied text with this one, so it goes back to "Salin" if the request
  // changes.
  const { copied, copy } = useCopied();
  return (
    <button type="button" className="link" data-tt-req-copy onClick={() => copy(text)}>
      {copied === text ? t("Tersalin") : t("Salin")}
    </button>
  );
}

/**
 * `useNow` is called here and not in `CaseHead`, so its updates redraw only this text, and a
 * finished case has no clock.
 */
const RunningFor = ({ since }: { since: string }) =>
  t("Berjalan {time}", { time: minutesSecondsText(useNow() - Date.parse(since)) });

/** Which case it is, who asked for what, and when. */
export function CaseHead({ one }: { one: ShownCase }) {
  const { created_at } = one;
  const request = useAsShown()(one.request);
  // The line shows at most a shortening to 300 and its tooltip one to 400; the full text is
  // rendered only while this is true.
  const [whole, setWhole] = useState(false);
  return (
    <header className="team-case-head">
      <h2>
        {stripSymbolSuffix(one.symbol)} <span className="muted">#{one.id}</span>
      </h2>
      <span className="team-small">
        {one.status === "done" ? (
          `${dayClockText(created_at)} ${t("sampai")} ${dayClockText(one.updated_at, Date.parse(created_at))}`
        ) : (
          <RunningFor since={created_at} />
        )}
      </span>
      <div className="team-request">
        <p title={shortened(request, 400)}>
          {triggerText(one.trigger)}: “{oneLine(shortened(request, 300))}”
        </p>
        <button type="button" className="link" data-tt-req-more aria-expanded={whole} onClick={() => setWhole(!whole)}>
          {whole ? t("Sembunyikan") : t("Lihat semua")}
        </button>
        <CopyLink text={one.request} />
      </div>
      {whole && (
        <p className="team-request-whole copyable" data-tt-req-full>
          {request}
        </p>
      )}
    </header>
  );
}
