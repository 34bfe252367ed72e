/*
 * Draws the foot of the chat: the field for a message, the button that sends or stops, the choice
 * of model and the cost. Above the field it tells what goes on in conversations other than the
 * open one, each with a button to act on it. Nearly all state lives in the chat session and in a
 * draft kept per account, so the parts here read slices of it and call back into it. Only the hint
 * about a too early Enter is the composer's own.
 */
import { type KeyboardEvent, useContext, useEffect, useRef, useState, useSyncExternalStore } from "react";
import { type ConversationSummary, MAX_CHAT_MESSAGE } from "../../shared/chat.ts";
import { t } from "../../shared/i18n/t.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { useNameElsewhere } from "../account/name-elsewhere.ts";
import { useAccountKey } from "../base/state/account-key.ts";
import { isPressHeld, newAccountText } from "../base/state/held-presses.ts";
import { AI_HARD_DENY } from "../base/widgets/ai-marks.ts";
import { Button } from "../base/widgets/button.tsx";
import { LimitedArea } from "../base/widgets/limited-text.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { ordersText } from "../slip/instead.ts";
import { SlipContext } from "../slip/open-slip.ts";
import { GoesOn } from "./goes-on.tsx";
import { formatDollars } from "./labels.ts";
import { ChatModelField } from "./model-field.tsx";
import { type ChatSession, chatDraft } from "./session.ts";

/**
 * Both sums are estimates in dollars. Until one of them is above zero, the line says instead whose
 * key pays.
 */
function CostLine({ chat }: { chat: ChatSession }) {
  const conv = chat.state.usePart((state) => state.costConv);
  const today = chat.state.usePart((state) => state.costToday);
  return (
    <p className="chat-hint">
      {conv > 0 || today > 0
        ? t("Percakapan ini ≈ {conv}, hari ini ≈ {today}", { conv: formatDollars(conv), today: formatDollars(today) })
        : t("Biaya dihitung dari API key Anda")}
    </p>
  );
}

/** Whoever looks at one conversation must know, and be able to stop, what an AI still does for another. */
function AnsweredElsewhere({ chat }: { chat: ChatSession }) {
  const asShown = useAsShown();
  const answering = chat.state.usePart((state) => state.answering);
  const current = chat.state.usePart((state) => state.current);
  const conversations = chat.state.usePart((state) => state.conversations);
  // The open conversation is left out, since the main button already stops that one. An answering
  // id that isn't in the list of conversations gets no row.
  const others = conversations.filter(({ id }) => id !== current && answering.includes(id));
  return others.map(({ id, title }) => (
    <div key={id} className="chat-row">
      <p className="chat-hint" role="status">
        {t("“{title}” masih dijawab.", { title: asShown(title) })}
      </p>
      <Button small onClick={() => void chat.stop(id)}>
        {t("Hentikan")}
      </Button>
    </div>
  ));
}

/** Its slips don't open by themselves while another conversation is read, and hold for some minutes only. */
function AsksElsewhere({ id, title }: ConversationSummary) {
  const asShown = useAsShown();
  const nameElsewhere = useNameElsewhere();
  const slips = useContext(SlipContext);
  // The snapshot is the text, not the list of slips: React compares snapshots by identity, and a
  // list built anew at each read would look like a change every time. With no text, no row is
  // drawn.
  const orders = useSyncExternalStore(slips.subscribe, () => ordersText(slips.asideIn(id), nameElsewhere));
  return (
    orders && (
      <div className="chat-row">
        <p className="chat-hint" role="status">
          {t("“{title}” menunggu jawaban Anda: {orders}.", { title: asShown(title), orders })}
        </p>
        <Button small onClick={() => slips.showAgain(slips.asideIn(id)[0].confirm_token)} {...SINGLE_PRESS}>
          {t("Lihat slip")}
        </Button>
      </div>
    )
  );
}

/**
 * One component for each conversation, because each needs a subscription of its own and hooks
 * can't be called in a loop of changing length.
 */
function AskedElsewhere({ chat }: { chat: ChatSession }) {
  const current = chat.state.usePart((state) => state.current);
  const conversations = chat.state.usePart((state) => state.conversations);
  return conversations.filter(({ id }) => id !== current).map((one) => <AsksElsewhere key={one.id} {...one} />);
}

/** Where the user writes. No AI may: it would be giving itself orders in the user's name. */
export function Composer({ chat }: { chat: ChatSession }) {
  const account = useAccountKey();
  // Chosen by account, so a change of account swaps the text in the field for that account's own
  // draft.
  const typed = chatDraft(account);
  const draft = typed.use();
  const busy = chat.state.usePart((state) => state.busy);
  const warning = chat.state.usePart((state) => state.warning);
  const input = useRef<HTMLTextAreaElement>(null);
  /** The user has pressed Enter during an answer. */
  const [tooEarly, setTooEarly] = useState(false);
  // What was begun while none was known goes on with the first that comes.
  useEffect(() => {
    // The draft kept under no account. Its text goes in front of what the account's draft already
    // holds, so neither is lost.
    const early = chatDraft(undefined);
    if (account && early.get()) typed.update((text) => early.take() + text);
  }, [account, typed]);
  // The check for a held press applies only when there is text and no answer is running; then the
  // user gets a message instead of a sent text. In the other cases the call goes on to the
  // session.
  const send = () => {
    // Another account's text has come under the hand.
    if (draft.trim() && !busy && isPressHeld("account")) return chat.fail(newAccountText());
    void chat.send();
  };
  // One button with two meanings: during an answer it stops, otherwise it sends. The focus goes
  // back to the field first, so that typing can go on.
  const press = () => {
    input.current?.focus();
    setTooEarly(false);
    if (busy) void chat.stop();
    else send();
  };
  const sendOnEnter = (event: KeyboardEvent) => {
    // Shift+Enter stays a line break, and an Enter that confirms a word in an input method must
    // not send it half written.
    if (event.key !== "Enter" || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    // Set anew at each Enter: true only if there was text to send during an answer. The hint also
    // needs `busy`, so it vanishes by itself when the answer ends.
    setTooEarly(busy && draft.trim() !== "");
    send();
  };
  // The status paragraphs stay in place while empty and are only hidden by class: a screen reader
  // announces a change in a region it already knows more reliably than one that has just appeared.
  return (
    <div className="chat-input" {...AI_HARD_DENY}>
      <GoesOn />
      <AnsweredElsewhere chat={chat} />
      <AskedElsewhere chat={chat} />
      <p role="status" className={warning ? "chat-warning" : "unseen"}>
        {warning}
      </p>
      <LimitedArea
        ref={input}
        rows={2}
        most={MAX_CHAT_MESSAGE}
        aria-label={t("Pesan untuk asisten")}
        placeholder={t("Tulis pertanyaan…")}
        value={draft}
        onChange={(event) => typed.set(event.target.value)}
        onKeyDown={sendOnEnter}
      />
      <p role="status" className={busy && tooEarly ? "chat-hint" : "unseen"}>
        {busy &&
          tooEarly &&
          t(
            "Belum terkirim: asisten masih bekerja. Tekan Hentikan untuk menghentikannya, atau Enter lagi setelah selesai.",
          )}
      </p>
      <div className="chat-row">
        <ChatModelField chat={chat} />
        <Button kind={busy ? "plain" : "main"} disabled={!busy && !draft.trim()} onClick={press} {...SINGLE_PRESS}>
          {busy ? t("Hentikan") : t("Kirim")}
        </Button>
      </div>
      <CostLine chat={chat} />
    </div>
  );
}
