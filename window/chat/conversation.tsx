import { useEffect, useLayoutEffect, useRef } from "react";
import type { ChatTranscriptItem } from "../../shared/chat.ts";
import { t } from "../../shared/i18n/t.ts";
import { AI_DENY } from "../base/widgets/ai-marks.ts";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { ChatItem, StepMark } from "./item.tsx";
import { CHAT_STARTERS } from "./labels.ts";
import type { ChatSession } from "./session.ts";
import { withoutThinking } from "./transcript.ts";
import "./conversation.css";

/** Within so many pixels of the end, the user counts as being there. */
const NEAR_END = 24;

/** Keeps the end in sight as the content grows, unless the user reads further up. A new `question` scrolls there. */
function useEndInSight(question: string) {
  const box = useRef<HTMLDivElement>(null);
  const follows = useRef(true);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new question is the reason to scroll
  useLayoutEffect(() => {
    follows.current = true;
  }, [question]);
  useEffect(() => {
    const element = box.current;
    if (!element?.firstElementChild) return;
    let before = 0;
    const scrolled = () => {
      const { scrollTop, scrollHeight, clientHeight } = element;
      const atEnd = scrollHeight - scrollTop - clientHeight < NEAR_END;
      if (atEnd || scrollTop < before) follows.current = atEnd;
      before = scrollTop;
    };
    const sizes = new ResizeObserver(() => {
      if (follows.current) element.scrollTop = element.scrollHeight;
    });
    sizes.observe(element);
    sizes.observe(element.firstElementChild);
    element.addEventListener("scroll", scrolled);
    return () => {
      sizes.disconnect();
      element.removeEventListener("scroll", scrolled);
    };
  }, []);
  return box;
}

function Starters({ onAsk }: { onAsk(question: string): void }) {
  return (
    <div className="chat-starters">
      <p>{t("Tanya apa saja tentang akun dan pasar Anda. Asisten membaca data langsung dari MT5.")}</p>
      <ul {...SINGLE_PRESS}>
        {CHAT_STARTERS.map((question) => (
          <li key={question}>
            <button type="button" onClick={() => onAsk(t(question))}>
              {t(question)}
            </button>
          </li>
        ))}
      </ul>
      <p className="chat-hint">
        {t(
          "Order yang disiapkan asisten menunggu persetujuan Anda di slip. Asisten juga bisa menekan tombol order sendiri, kecuali Anda melarangnya di Pengaturan > AI.",
        )}
      </p>
    </div>
  );
}

/** For each item the account on which its question was asked. */
function askedOn(items: readonly ChatTranscriptItem[] = []): (string | undefined)[] {
  let account: string | undefined;
  return items.map((item) => {
    if (item.kind === "user") account = item.account;
    return account;
  });
}

export function Conversation({ chat }: { chat: ChatSession }) {
  const { current, items, busy, notice, error } = chat.state.use();
  const box = useEndInSight(`${current} ${items?.findLastIndex(({ kind }) => kind === "user")}`);
  const last = items?.at(-1);
  const accounts = askedOn(items);
  const isWriting = last?.kind === "assistant" && withoutThinking(last.text) !== "";
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
    <div ref={box} className="chat-log" role="log" aria-live="polite" aria-label="AI Chat" tabIndex={0} {...AI_DENY}>
      <div className="chat-items">
        {items?.length === 0 && !busy && <Starters onAsk={(question) => void chat.send(question)} />}
        {items?.map((item, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: items have no names, and are only added at the end
          <ChatItem key={place} item={item} chat={chat} askedOn={accounts[place]} />
        ))}
        {busy && !isWriting && (
          <div className="chat-step chat-thinking">
            <StepMark status="running" />
            {t("Asisten sedang menganalisa…")}
          </div>
        )}
        {notice && <p className="chat-notice">{notice}</p>}
        {error && <ErrorText>{error}</ErrorText>}
      </div>
    </div>
  );
}
