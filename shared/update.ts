export interface InstallerFile {
  name: string;
  sha256: string;
  size?: number;
}

export interface UpdateState {
  /** "off": no source to ask. */
  state: "off" | "none" | "available" | "error";
  current: string;
  checkedAt: string;
  latest?: string;
  date?: string;
  notes?: string;
  minEa?: string;
  /** A web page or a local folder. */
  location?: string;
  file?: InstallerFile;
  error?: string;
}
