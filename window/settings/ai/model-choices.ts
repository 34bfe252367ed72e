import type { ModelList, ModelOption } from "../../../shared/chat.ts";
import { locale, t } from "../../../shared/i18n/t.ts";

const price = (usd: number) =>
  `$${usd.toLocaleString(locale(), { minimumFractionDigits: usd < 1 ? 2 : 0, maximumFractionDigits: 2 })}`;

/** The name with the price of a million tokens, in and out. */
function modelPriceLabel({ name, input, output, priceKnown }: ModelOption): string {
  if (input === 0 && output === 0) return name;
  return `${name} (${priceKnown ? "≈" : t("harga belum dikenal, ≤")} ${price(input)} / ${price(output)})`;
}

/** The model in use is always among them, also one that the service doesn't list any more. */
export function modelChoices(list: ModelList | null, model: string): { value: string; label: string }[] {
  if (!list) return [{ value: model, label: t("Memuat daftar model…") }];
  const listed = list.models.map((option) => ({ value: option.id, label: modelPriceLabel(option) }));
  if (!model || listed.some(({ value }) => value === model)) return listed;
  return [{ value: model, label: t("{model} (tidak ada di daftar)", { model }) }, ...listed];
}
