/*
 * Builds the five rows of the MT5 settings from one settings object that is spread into each of
 * them. A row reads the current value from view and the unsaved wish from pending, and hands edits
 * to change, which merges them into the wishes and writes nothing to the terminal. Algo trading,
 * the keep option and the bars can be edited here; the connection and push rows only report and
 * open a guide.
 */
import { useState } from "react";
import { t } from "../../../shared/i18n/t.ts";
import { MT5_BARS } from "../../../shared/mt5.ts";
import { Button } from "../../base/widgets/button.tsx";
import { Select } from "../../base/widgets/select.tsx";
import { WebRequestGuide } from "../../connection/web-request-guide.tsx";
import { barsText } from "./pending.ts";
import { Mt5Row } from "./row.tsx";
import type { Mt5Settings } from "./use-mt5-settings.ts";

/** Each row stands only when its value is known. A how-to that is closed stays on the page, for the search. */
export function Mt5Rows(mt5: Mt5Settings) {
  return (
    <>
      <AlgoRow {...mt5} />
      <KeepRow {...mt5} />
      <AllowRow {...mt5} />
      <PushRow {...mt5} />
      <BarsRow {...mt5} />
    </>
  );
}

/**
 * Offers only the way on: once algo trading runs, the row is a plain report without a button.
 */
function AlgoRow({ view, pending, locked, change }: Mt5Settings) {
  if (view.algo === null) return null;
  if (view.algo)
    return (
      <Mt5Row id="algo" tone="ok" name="Algo Trading" help={t("EA boleh mengirim order.")}>
        {t("Menyala")}
      </Mt5Row>
    );
  const help = t(
    "EA tidak bisa mengirim order. Klik tombol Algo Trading di toolbar MT5, atau biarkan ZUV menyalakannya lewat mulai ulang.",
  );
  // The button needs a found settings file, since that is where the wish would be written. Undoing
  // passes undefined, which overwrites the earlier true when change merges the patch over pending;
  // leaving the key out would keep the wish.
  return (
    <Mt5Row id="algo" tone="warn" name="Algo Trading" help={help}>
      <span>{pending.algo ? t("Dinyalakan saat mulai ulang") : t("Mati")}</span>
      {view.found && (
        <Button
          kind={pending.algo ? "quiet" : "plain"}
          disabled={locked}
          onClick={() => change({ algo: pending.algo ? undefined : true })}
        >
          {pending.algo ? t("Urungkan") : t("Nyalakan")}
        </Button>
      )}
    </Mt5Row>
  );
}

/**
 * The checkbox shows the wish before the file's value. Because of ??, a wish of false still wins
 * over a stored true.
 */
function KeepRow({ view, pending, locked, change }: Mt5Settings) {
  if (view.keepOnSwitch === null) return null;
  return (
    <Mt5Row
      id="keep"
      tone="info"
      name={t("Tetap menyala saat ganti akun atau profil")}
      help={t("Bawaan MT5 mematikan Algo Trading tiap kali akun atau profil diganti.")}
    >
      <input
        type="checkbox"
        aria-label={t("Algo Trading tetap menyala saat ganti akun atau profil")}
        checked={pending.keepOnSwitch ?? view.keepOnSwitch}
        disabled={locked}
        onChange={({ target }) => change({ keepOnSwitch: target.checked })}
      />
    </Mt5Row>
  );
}

/**
 * A live connection outranks the file: if the expert has got through, the address must be allowed,
 * whatever webRequest says.
 */
function AllowRow({ view, connected }: Mt5Settings) {
  const [open, setOpen] = useState(false);
  const name = t("Sambungan EA ke ZUV");
  if (connected)
    return (
      <Mt5Row id="allow" tone="ok" name={name} help={t("Alamat 127.0.0.1 ada di daftar yang diizinkan MT5.")}>
        {t("Diizinkan")}
      </Mt5Row>
    );
  // Tested after connected, so a connected expert still gets its row when the file tells nothing.
  if (view.webRequest === null) return null;
  // Even "listed" earns only the info tone, because the file shows that a list exists but not
  // which addresses it holds.
  const shut = view.webRequest !== "listed";
  const help = shut
    ? t("Daftar alamat yang diizinkan MT5 kosong atau dimatikan, jadi EA tidak bisa menghubungi ZUV.")
    : t(
        "MT5 punya daftar alamat yang diizinkan, tetapi isinya tidak bisa dibaca dari luar. Pastikan 127.0.0.1 ada di dalamnya.",
      );
  // Hidden by attribute instead of being left out, so its text is in the page while the guide is
  // closed.
  const guide = (
    <div hidden={!open}>
      <WebRequestGuide compact />
    </div>
  );
  return (
    <Mt5Row id="allow" tone={shut ? "warn" : "info"} name={name} help={help} extra={guide}>
      <span>{shut ? t("Belum diizinkan") : t("Tidak bisa dipastikan")}</span>
      <Button aria-expanded={open} onClick={() => setOpen(!open)}>
        {t("Cara mengizinkan")}
      </Button>
    </Mt5Row>
  );
}

function PushRow({ view }: Mt5Settings) {
  const [open, setOpen] = useState(false);
  const name = t("Notifikasi ke ponsel");
  // Has to stay below useState: hooks must run in the same order on each render, also when push
  // turns from null to a value.
  if (view.push === null) return null;
  if (view.push)
    return (
      <Mt5Row id="push" tone="ok" name={name} help={t("Alert dan hasil order ikut dikirim ke aplikasi MT5 di ponsel.")}>
        {t("Aktif")}
      </Mt5Row>
    );
  const help = t("Alert dan hasil order bisa ikut dikirim ke aplikasi MT5 di ponsel.");
  const steps = (
    <ol className="mt5-steps" hidden={!open}>
      <li>{t("Di aplikasi MT5 ponsel buka Settings, Messages, lalu salin MetaQuotes ID.")}</li>
      <li>{t("Di MT5 desktop buka Tools, Options, tab Notifications.")}</li>
      <li>{t('Centang "Enable Push Notifications", tempel ID, lalu tekan OK.')}</li>
    </ol>
  );
  return (
    <Mt5Row id="push" tone="info" name={name} help={help} extra={steps}>
      <span>{t("Belum aktif")}</span>
      <Button kind="quiet" aria-expanded={open} onClick={() => setOpen(!open)}>
        {t("Cara mengaktifkan")}
      </Button>
    </Mt5Row>
  );
}

/** None for a number that only the terminal itself can set. */
const offered = (bars: number) => MT5_BARS.find((choice) => choice === bars);

/**
 * Changes the bar limit through a list, and strikes out the current value while another one is
 * pending.
 */
function BarsRow({ view: { maxBars }, pending, locked, change }: Mt5Settings) {
  if (maxBars === null) return null;
  const name = t("Riwayat candle per chart");
  const help = t(
    "Makin besar, makin jauh backtest dan indikator bisa melihat ke belakang, dan makin banyak memori yang dipakai MT5.",
  );
  // A select needs its present value among the options. If the file holds 70000 and MT5_BARS
  // doesn't, 70000 is put in front. Picking it again makes offered return undefined, which
  // withdraws the pending change instead of asking to write a number the app doesn't offer.
  const choices = offered(maxBars) ? MT5_BARS : [maxBars, ...MT5_BARS];
  return (
    <Mt5Row id="bars" tone="info" name={name} help={help}>
      {pending.maxBars && <del>{barsText(maxBars)}</del>}
      <Select
        label={name}
        value={pending.maxBars ?? maxBars}
        options={choices.map((value) => ({ value, label: barsText(value) }))}
        disabled={locked}
        onChange={(bars) => change({ maxBars: offered(bars) })}
      />
    </Mt5Row>
  );
}
