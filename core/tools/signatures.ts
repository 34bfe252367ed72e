import type { FAMILIES } from "./families.ts";

type Signature = NonNullable<(typeof FAMILIES)[number][number]["types"]>;

/**
 * Every tool by its name, as its callers know it. The window gets this as "#tools", from declarations that the type
 * check writes first: the sources would bring Node's globals along.
 */
export type Signatures = { [Tool in Signature as Tool["name"]]: Tool };
