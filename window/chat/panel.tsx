/*
 * Draws the assistant's side panel and ties one `ChatSession` to its lifetime: made once, started
 * after mounting and stopped on unmounting. The header, the conversation, the composer and the
 * manage view share that session. The key status decides the body: key setup when there is no key,
 * otherwise the conversation or the manage view. Events from elsewhere in the window make the
 * session reload its transcript.
 */
import { useEffect, useRef, useState } from "react";
import { t } from "../../shared/i18n/t.ts";
import { useAsShown } from "../account/hidden-numbers.ts";
import { windowApi } from "../base/api.ts";
import { useApp } from "../base/app-context.ts";
import { useWindowEvent } from "../base/state/events.ts";
import { AI_ALLOW, AI_DENY } from "../base/widgets/ai-marks.ts";
import { Button, IconButton } from "../base/widgets/button.tsx";
import { ErrorText } from "../base/widgets/error-text.tsx";
import { Icon } from "../base/widgets/icons.tsx";
import { Select } from "../base/widgets/select.tsx";
import { SINGLE_PRESS } from "../base/widgets/single-press.ts";
import { chatSettings, readChatSettings } from "../settings/ai/chat-settings.ts";
import { useProviderFact } from "../settings/ai/use-provider-fact.ts";
import { Composer } from "./composer.tsx";
import { Conversation } from "./conversation.tsx";
import { ApiKeySetup } from "./key-setup.tsx";
import { ChatManageView } from "./manage.tsx";
import { ChatSession } from "./session.ts";
import "./panel.css";

function useChatSession(): ChatSession {
  // The initializer keeps one session across renders. `requestAnimationFrame` is wrapped because
  // the session calls `nextFrame` as a method of its own object, and the browser function throws
  // when called on a foreign `this`.
  const [chat] = useState(
    () => new ChatSession({ api: windowApi, nextFrame: (work) => requestAnimationFrame(work), now: Date.now }),
  );
  useEffect(() => {
    readChatSettings().catch(chat.fail);
    // The returned function is the effect's cleanup: it ends the subscription and announces that
    // no conversation is open.
    return chat.start();
  }, [chat]);
  // Joined into one string so that the effect compares by value: limits of 1 and 20 give "1 20",
  // which stays equal when another setting changes.
  const limits = chatSettings.usePart((now) => now && `${now.dailyLimitUsd} ${now.monthlyLimitUsd}`);
  useEffect(() => {
    // Runs for the first limits read too; `refresh` does nothing while a transcript is loading or
    // an answer is under way.
    if (limits) chat.refresh();
  }, [chat, limits]);
  useWindowEvent("zuv:offer-closed", () => chat.refresh());
  useWindowEvent("zuv:put-back", () => chat.refresh());
  useEffect(() => windowApi.onSlipAnswered(() => chat.refresh()), [chat]);
  return chat;
}

function ConversationChooser({ chat, onNew }: { chat: ChatSession; onNew(): void }) {
  const asShown = useAsShown();
  const conversations = chat.state.usePart((state) => state.conversations);
  // Undefined when there is nothing to show; the select then gets 0, the value of its placeholder
  // option.
  const current = chat.state.usePart((state) => state.current);
  const busy = chat.state.usePart((state) => state.busy);
  const options = conversations.map(({ id, title }) => ({ value: id, label: asShown(title) }));
  return (
    <>
      <Select
        {...AI_DENY}
        label={t("Percakapan")}
        disabled={options.length === 0}
        value={current ?? 0}
        options={options.length > 0 ? options : [{ value: 0, label: t("Belum ada percakapan") }]}
        onChange={(id) => void chat.choose(id)}
      />
      <Button
        disabled={busy}
        onClick={() => {
          // Leaves the manage view without waiting for the new conversation; if creating it fails,
          // the session shows the error.
          onNew();
          void chat.create();
        }}
        {...SINGLE_PRESS}
      >
        {t("Baru")}
      </Button>
    </>
  );
}

/** The assistant beside the screens. It prepares orders; only the user's press on the slip sends one. */
export function ChatPanel() {
  const { toggleChat } = useApp();
  const chat = useChatSession();
  const key = useProviderFact(windowApi.keyStatus);
  const [managing, setManaging] = useState(false);
  // Undefined until the status is known, so the comparisons with `true` and `false` below keep the
  // key setup from flashing up early.
  const hasKey = key.value?.present;
  const talking = hasKey === true && !managing;
  const field = talking ? "textarea" : hasKey === false && "input";
  const panel = useRef<HTMLElement>(null);

  // The keyboard goes to the input, unless the user is at work on a screen or in a dialog.
  useEffect(() => {
    // Runs again when the field changes: once a saved key replaces the setup, its removed input
    // leaves the focus on the body, and the textarea gets it.
    if (field && document.activeElement?.matches("body, .chat-toggle"))
      panel.current?.querySelector<HTMLElement>(field)?.focus();
  }, [field]);

  return (
    <aside ref={panel} className="chat" aria-label="AI Chat" data-ai-region="chat">
      <div className="chat-head" {...AI_ALLOW}>
        <h2>AI Chat</h2>
        {hasKey && (
          <>
            <ConversationChooser chat={chat} onNew={() => setManaging(false)} />
            <IconButton
              {...AI_DENY}
              label={t("Kelola AI Chat")}
              tip={t("Kelola AI Chat: riwayat, model, biaya")}
              aria-pressed={managing}
              onClick={() => setManaging(!managing)}
            >
              <Icon name="more" size={18} />
            </IconButton>
          </>
        )}
        <IconButton label={t("Tutup panel asisten")} onClick={toggleChat}>
          <Icon name="t-no" size={18} />
        </IconButton>
      </div>
      {key.error && (
        <div className="chat-page">
          <ErrorText>{key.error}</ErrorText>
        </div>
      )}
      {hasKey === false && <ApiKeySetup wasLost={key.value?.unreadable} />}
      {hasKey && managing && (
        <ChatManageView chat={chat} last4={key.value?.last4 ?? null} onClose={() => setManaging(false)} />
      )}
      {talking && (
        <>
          <Conversation chat={chat} />
          <Composer chat={chat} />
        </>
      )}
    </aside>
  );
}
