import { useEffect, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { stripSymbolSuffix } from "../account/account.ts";
import { windowApi } from "../api.ts";
import { useNow } from "../clocks.ts";
import { clockText, dayClockText } from "../format.ts";
import type { ShownCase } from "./cases.ts";
import { minutesSecondsText, oneLine, shortened } from "./texts.ts";

const COPIED_MS = 1600;

function triggerText(trigger: string): string {
  if (trigger === "user") return t("Permintaan Anda");
  if (trigger === "task") return t("Tugas terjadwal");
  if (trigger === "alert") return t("Alert terpicu");
  return trigger === "watch" ? t("Dari Pantau") : t("Permintaan lewat AI");
}

function CopyLink({ text }: { text: string }) {
  const [copied, setCopied] = useState(false);
  useEffect(() => {
    if (!copied) return;
    const timer = setTimeout(() => setCopied(false), COPIED_MS);
    return () => clearTimeout(timer);
  }, [copied]);
  const copy = () =>
    void windowApi.copyText(text).then(
      () => setCopied(true),
      () => setCopied(false),
    );
  return (
    <button type="button" className="link" data-tt-req-copy onClick={copy}>
      {copied ? t("Tersalin") : t("Salin")}
    </button>
  );
}

const RunningFor = ({ since }: { since: string }) =>
  t("Berjalan {time}", { time: minutesSecondsText(useNow() - Date.parse(since)) });

/** Which case it is, who asked for what, and when. */
export function CaseHead({ one }: { one: ShownCase }) {
  const { request, created_at } = one;
  const [whole, setWhole] = useState(false);
  return (
    <header className="team-case-head">
      <h2>
        {stripSymbolSuffix(one.symbol)} <span className="muted">#{one.id}</span>
      </h2>
      <span className="team-small">
        {one.status === "done" ? (
          `${dayClockText(created_at)} ${t("sampai")} ${clockText(one.updated_at)}`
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
        <CopyLink text={request} />
      </div>
      {whole && (
        <p className="team-request-whole copyable" data-tt-req-full>
          {request}
        </p>
      )}
    </header>
  );
}
