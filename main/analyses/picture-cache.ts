const IMAGE_CACHE_CHARS = 64 * 1024 * 1024;

/** Posted pictures never change, so they are kept until newer ones need the room. */
export class PictureCache {
  readonly #pictures = new Map<string, string>();
  #size = 0;

  get(path: string): string | undefined {
    const picture = this.#pictures.get(path);
    if (picture !== undefined) this.set(path, picture);
    return picture;
  }

  /** The last one set is the last to go, and stays even when it is too large by itself. */
  set(path: string, picture: string): void {
    this.#drop(path);
    this.#pictures.set(path, picture);
    this.#size += picture.length;
    for (const oldest of this.#pictures.keys()) {
      if (this.#size <= IMAGE_CACHE_CHARS || oldest === path) break;
      this.#drop(oldest);
    }
  }

  #drop(path: string): void {
    this.#size -= this.#pictures.get(path)?.length ?? 0;
    this.#pictures.delete(path);
  }
}
