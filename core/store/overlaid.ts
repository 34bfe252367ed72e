/** The record with the fields that the change gives; one that it leaves undefined keeps its value. */
export function overlaid<T extends object>(record: T, change: NoInfer<Partial<T>>): T {
  return { ...record, ...Object.fromEntries(Object.entries(change).filter(([, value]) => value !== undefined)) };
}
