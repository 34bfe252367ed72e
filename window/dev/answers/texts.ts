/** Pages of a developer remember what they do in the browser alone. */
export const api = {
  keptTexts: async () => ({ ok: true as const, data: {} }),
  keepTexts: async () => ({ ok: true as const, data: true as const }),
};
