/*
 * Loads the assistant's model list and offers it in a select. The hook's `list` is meant for the
 * component's prop of that name, with null for a list that isn't there yet.
 */
import type { ModelList } from "../../../shared/chat.ts";
import { t } from "../../../shared/i18n/t.ts";
import { windowApi } from "../../base/api.ts";
import { Select } from "../../base/widgets/select.tsx";
import { modelChoices } from "./model-choices.ts";
import { useProviderFact } from "./use-provider-fact.ts";

/** The models that the chat can use; `reload` asks the service itself again. */
export function useAssistantModels() {
  // The default turns undefined into null, which is what `modelChoices` checks for.
  const { value = null, ...rest } = useProviderFact(windowApi.chatModels);
  return { list: value, ...rest };
}

interface AssistantModelSelectProps {
  value: string;
  onChange(model: string): void;
  list: ModelList | null;
  id?: string;
  className?: string;
  disabled?: boolean;
}

/**
 * Without a list the select is disabled and holds a single option, the current model's value under
 * a loading text, so the value isn't lost meanwhile.
 */
export const AssistantModelSelect = ({ list, disabled, ...select }: AssistantModelSelectProps) => (
  <Select
    {...select}
    label={t("Model asisten")}
    disabled={disabled || !list}
    options={modelChoices(list, select.value)}
  />
);
