import { EventEmitter } from "node:events";

type Colours = "light" | "dark" | "system";

/**
 * The colours of every window of ours. With "system" the pages follow the system by themselves, also when it changes;
 * pages read them as any page does, by `prefers-color-scheme`.
 */
export class ColourTheme extends EventEmitter<{ changed: [colours: Colours] }> {
  #colours: Colours = "system";

  get colours(): Colours {
    return this.#colours;
  }

  set colours(colours: Colours) {
    if (colours === this.#colours) return;
    this.#colours = colours;
    this.emit("changed", colours);
  }
}
