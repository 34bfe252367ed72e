/*
 * Shows which provider answers and lets the user switch to another one or back to Claude. The
 * first answer of useProviderFact seeds ProviderChoice, which from then on keeps its own copy of
 * the view, the chosen side and the draft. Saving and switching back both go through change, which
 * replaces all three from the view that comes back and then announces the change to other
 * listeners. Choosing a side of the switch saves nothing by itself.
 */
import { useState } from "react";
import type { AiProviderForm, AiProviderView } from "../../../shared/chat.ts";
import { errorText } from "../../../shared/error-text.ts";
import { PROVIDER_INTRO } from "../../../shared/i18n/passages.ts";
import { t } from "../../../shared/i18n/t.ts";
import { windowApi } from "../../base/api.ts";
import { emit } from "../../base/state/events.ts";
import { Button } from "../../base/widgets/button.tsx";
import { ErrorText } from "../../base/widgets/error-text.tsx";
import { SegmentedChoice } from "../../base/widgets/segmented-choice.tsx";
import { SettingsSection } from "../section.tsx";
import { readChatSettings } from "./chat-settings.ts";
import { draftOf, type ProviderDraft, providerDisplayName } from "./provider-draft.ts";
import { ProviderForm } from "./provider-form.tsx";
import { type Outcome, SaveOutcome } from "./save-outcome.tsx";
import { useProviderFact } from "./use-provider-fact.ts";
import "./provider.css";

/** Which service answers the chat, the AI team, the watches and the AI in the terminal. */
export function AiProviderSection() {
  const { value, error } = useProviderFact(windowApi.aiProvider);
  // The value is tested before the error, because a failed reload keeps the last good value: the
  // form then stays on screen, and the error takes its place just when no answer has arrived yet.
  if (value) return <ProviderChoice first={value} />;
  return error ? (
    <SettingsSection title={t("Penyedia AI")}>
      <ErrorText>{error}</ErrorText>
    </SettingsSection>
  ) : null;
}

/**
 * first is read on mount and not afterwards. The event that change emits makes the parent ask
 * again, but the newer value doesn't overwrite what is being typed here.
 */
function ProviderChoice({ first }: { first: AiProviderView }) {
  const [saved, setSaved] = useState(first);
  const [kind, setKind] = useState(first.kind);
  const [draft, setDraft] = useState(() => draftOf(first));
  const [busy, setBusy] = useState(false);
  const [outcome, setOutcome] = useState<Outcome>({});
  // Follows what is saved, not kind: after a click on the other side, the tag and the buttons for
  // going back still describe the provider in use.
  const custom = saved.kind === "custom";

  // work must give the view as it stands after the change. If it throws, saved, kind and draft are
  // left alone, so the user can correct the entries and try again.
  async function change(work: () => Promise<AiProviderView>, note: (view: AiProviderView) => string) {
    setBusy(true);
    setOutcome({});
    try {
      const view = await work();
      setSaved(view);
      setKind(view.kind);
      setDraft(draftOf(view));
      emit("zuv:models-changed");
      await readChatSettings();
      setOutcome({ note: note(view) });
    } catch (error) {
      setOutcome({ error: errorText(error) });
    }
    setBusy(false);
  }
  const submitAiProvider = (form: AiProviderForm) =>
    change(
      async () => {
        const answer = await windowApi.aiProviderSave(form);
        // A refusal comes as an answer, not as an exception; thrown here, it reaches the same
        // catch as a failed call.
        if (!answer.ok) throw new Error(answer.error);
        // Without data in the answer the view is asked for separately, since change needs one.
        return answer.data ?? windowApi.aiProvider();
      },
      ({ preset, baseURL }) =>
        t("Tersambung. AI Chat, Tim Trading AI, dan Pantau sekarang memakai {name}.", {
          name: providerDisplayName(preset, baseURL),
        }),
    );
  const backToClaude = (forget: boolean) =>
    change(
      () => windowApi.aiProviderOff(forget),
      () =>
        forget
          ? t("Kembali ke Claude. Key penyedia lain sudah dihapus.")
          : t("Kembali ke Claude. Isian penyedia lain tetap tersimpan."),
    );
  const edit = (fields: Partial<ProviderDraft>) => {
    setDraft({ ...draft, ...fields });
    // Another preset makes the last message out of date; edits of the other fields leave it
    // standing.
    if (fields.preset) setOutcome({});
  };

  return (
    <SettingsSection
      id="penyedia"
      title={t("Penyedia AI")}
      tag={custom ? `${providerDisplayName(saved.preset, saved.baseURL)}: ${saved.model}` : "Claude"}
      tone={custom ? "on" : undefined}
    >
      <p>{t(PROVIDER_INTRO)}</p>
      <SegmentedChoice
        label={t("Penyedia AI")}
        value={kind}
        options={[
          { value: "anthropic", label: "Claude" },
          { value: "custom", label: t("AI lain") },
        ]}
        onChange={(chosen) => {
          setKind(chosen);
          setOutcome({});
        }}
      />
      {kind === "custom" ? (
        <ProviderForm
          saved={saved}
          draft={draft}
          busy={busy}
          onChange={edit}
          onSubmit={(form) => void submitAiProvider(form)}
        >
          <SaveOutcome {...outcome} />
        </ProviderForm>
      ) : (
        <>
          {custom ? (
            <div className="settings-actions">
              <Button kind="main" disabled={busy} onClick={() => void backToClaude(false)}>
                {t("Kembali ke Claude")}
              </Button>
              <Button disabled={busy} onClick={() => void backToClaude(true)}>
                {t("Kembali ke Claude dan hapus key")}
              </Button>
            </div>
          ) : (
            <p className="settings-hint">
              {t(
                "AI Chat memakai API key Anthropic Anda. Tim Trading AI dan Pantau memakai Claude Code yang sudah login di komputer ini.",
              )}
            </p>
          )}
          <SaveOutcome {...outcome} />
        </>
      )}
    </SettingsSection>
  );
}
