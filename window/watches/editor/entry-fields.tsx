/*
 * Draws the part of the watch editor that decides what is done with a finding: who acts on it, at
 * what size, how often a day, and when a round is skipped. Nothing is stored here; values come
 * from the form and go back through `change`. `EntryFields` works with the entry that is in
 * effect, which can differ from the chosen one when the brief wants no order. `Switches` needs
 * only to know whether the team takes over.
 */
import { type Phrase, t } from "../../../shared/i18n/t.ts";
import { noOrderWords } from "../../../shared/no-order.ts";
import { sizeHeld } from "../../../shared/size-held.ts";
import { WATCH_ENTRIES, type WatchConfig, type WatchSizing } from "../../../shared/watch.ts";
import { joined } from "../../base/joined.ts";
import { Field } from "../../base/widgets/field.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { Toggle } from "../../base/widgets/toggle.tsx";
import { OnlySimulates } from "../../team/only-simulates.tsx";
import { OrdersWait } from "../../team/orders-wait.tsx";
import { SizeHeld } from "../../team/size-held.tsx";
import { WordsHeeded } from "../../team/words-heeded.tsx";
import { dayBeginsText, nettingText } from "../texts.ts";
import { entryFields, entryOf, type FormProps, sizeFields, sizeRuleOf } from "./form.ts";
import { Group } from "./group.tsx";
import { SizeField, type SizeFieldProps } from "./size-field.tsx";

const ENTRIES: Record<WatchConfig["entry"], { label: Phrase; hint: Phrase }> = {
  auto: {
    label: "Entry otomatis",
    hint: "Aplikasi langsung mengirim ordernya, tanpa bertanya, dalam batas risiko akun Anda.",
  },
  ask: {
    label: "Tanya saya dulu",
    hint: "Peluang menunggu di tab ini sampai Anda menekan Kirim order atau masa berlakunya habis.",
  },
  team: {
    label: "Serahkan ke Tim",
    hint: "Peluang dibuka sebagai peluang Tim Trading AI: analis memeriksa ulang dan manajer risiko bisa menolak. Mode, lot, dan izin kirim order mengikuti pengaturan Tim. Tiap peluang memakai kuota AI lebih banyak.",
  },
};

/** What its brief, which wants no order, makes of the chosen entry. */
function BriefHeeded({ entry, brief }: Pick<WatchConfig, "entry" | "brief">) {
  // The team has its own notice for such a brief, so this check comes before the words are looked
  // for.
  if (entry === "team") return <OrdersWait request={brief} />;
  const said = noOrderWords(brief);
  if (said === undefined) return null;
  // "auto" gets here only if it was chosen over these very words, since `entryOf` otherwise turns
  // it into "ask". So typing "Tanpa order" under automatic entry first shows the second text;
  // pressing Entry otomatis then shows the warning. Changing the brief while it still wants no
  // order brings back the second text.
  return entry === "auto" ? (
    <p className="watch-warning" role="status">
      {t('Yang dicari tidak ingin order otomatis ("{said}"), tetapi dengan pilihan ini ordernya tetap dikirim.', {
        said,
      })}
    </p>
  ) : (
    <p role="status">
      {t(
        'Yang dicari tidak ingin order otomatis ("{said}"), jadi peluangnya menunggu Anda. Pilih Entry otomatis bila ordernya tetap boleh dikirim.',
        { said },
      )}
    </p>
  );
}

/** What happens with a finding, at what size and how often. */
export function EntryFields(props: SizeFieldProps) {
  const { form, change, board } = props;
  const { brief } = form;
  // The entry in effect and not `form.entry`, so that the selected button, the hint and the
  // notices match what `configOf` saves.
  const entry = entryOf(form);
  const team = entry === "team";
  // Asked only for automatic entry, by the size and exits that would be saved. For the other
  // entries it stays undefined.
  const held = entry === "auto" ? sizeHeld(brief, sizeRuleOf(form)) : undefined;
  // The choice is passed on with the brief as it stands now, because `entryFields` records those
  // words as the ones that were overruled. When `held` is "unread" the notice about the brief is
  // left out, while `SizeHeld` still gets the value. For the team the size field goes, but the
  // daily limit stays under another label.
  return (
    <>
      <Group label={t("Saat peluang ditemukan")}>
        <SegmentedChoice
          label={t("Saat peluang ditemukan")}
          value={entry}
          options={WATCH_ENTRIES.map((value) => ({ value, label: t(ENTRIES[value].label) }))}
          onChange={(entry) => change(entryFields(entry, brief))}
        />
        {board.netting ? (
          <p className="watch-warning" role="status">
            {nettingText(entry)}
          </p>
        ) : (
          <p className="watch-small">{t(ENTRIES[entry].hint)}</p>
        )}
        {held !== "unread" && <BriefHeeded entry={entry} brief={brief} />}
        <WordsHeeded said={[brief]} />
        {team && <OnlySimulates />}
      </Group>
      <div className="watch-pair">
        {!team && <SizeField {...props} />}
        <Field
          label={t(team ? "Batas peluang sehari" : "Batas entry sehari")}
          hint={joined(" ", t("Kosong: tanpa batas. Batas risiko akun tetap berlaku."), dayBeginsText())}
        >
          {(control) => (
            <input
              {...control}
              inputMode="numeric"
              placeholder={t("Tanpa batas")}
              value={form.dailyLimit}
              onChange={(event) => change({ dailyLimit: event.target.value })}
            />
          )}
        </Field>
      </div>
      <SizeHeld held={held} />
    </>
  );
}

interface SwitchesProps extends FormProps {
  /** The size that new watches start with. */
  usual: WatchSizing;
  /**
   * Called after each change of the exits switch; the editor clears its error message with it.
   */
  onExits(): void;
}

export function Switches({ form, change, usual, onExits }: SwitchesProps) {
  // `form.entry` is enough here: `entryOf` can turn "auto" into "ask", but never into or out of
  // "team".
  const sends = form.entry !== "team";
  // Exits and size change in one call, so the form is not left with manual exits and a risk
  // percentage in between. If `usual` is 1.5 percent risk, the lot becomes the fallback 0.01; if
  // it is a lot of 0.2, that is taken. Switching back leaves the size mode at lot.
  const setExits = (manualExits: boolean) => {
    // Without a stop there is no loss to size a lot by.
    change({ manualExits, ...(manualExits && form.sizeMode === "risk" && sizeFields("lot", usual)) });
    onExits();
  };
  // Hiding a switch doesn't reset its field: `manage` keeps its value under manual exits, and
  // `manualExits` keeps its own under the team, where `sizeRuleOf` disregards it. The two skip
  // switches stay for every entry, as they concern whether a round is run and not what follows
  // from it.
  return (
    <div className="watch-switches">
      {sends && (
        <Toggle
          checked={form.manualExits}
          onChange={setExits}
          label={t("Tanpa SL dan TP (saya tutup sendiri)")}
          hint={t(
            "Order dikirim tanpa stop loss dan take profit; ruginya tidak dibatasi sampai Anda menutupnya. Hanya dengan lot tetap, dan AI tidak mengurus posisinya.",
          )}
        />
      )}
      {sends && form.manualExits && (
        <p className="watch-warning">
          {t(
            "Bila batas risiko per order di Pengaturan > Order dan risiko diisi, order tanpa SL ditolak. Batas itu berlaku untuk semua order, juga order Anda sendiri.",
          )}{" "}
          {t("Batas rugi harian, kalau diisi, tidak menahan rugi entry tanpa SL: satu entry saja bisa melewatinya.")}
        </p>
      )}
      {sends && !form.manualExits && (
        <Toggle
          checked={form.manage}
          onChange={(manage) => change({ manage })}
          label={t("AI boleh mengurus posisi dan order yang menunggu")}
          hint={t(
            "Geser stop loss ke arah untung, tutup lebih awal, ubah atau batalkan order. Hanya yang dibuka pantauan ini.",
          )}
        />
      )}
      <Toggle
        checked={form.skip_closed}
        onChange={(skip_closed) => change({ skip_closed })}
        label={t("Lewati putaran saat pasar tutup")}
        hint={t(
          "Nyala: saat tidak ada harga masuk (akhir pekan, jeda harian, hari libur) AI tidak dipanggil, jadi kuota AI tidak terpakai. Dibaca langsung dari pasar, tanpa mengatur jam.",
        )}
      />
      <Toggle
        checked={form.skip_quiet}
        onChange={(skip_quiet) => change({ skip_quiet })}
        label={t("Lewati putaran bila pasar nyaris tidak bergerak")}
        hint={t("Mati: AI menganalisa di setiap putaran. Nyala: menghemat kuota AI saat pasar diam.")}
      />
    </div>
  );
}
