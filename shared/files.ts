export interface PageRect {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface ChartSnapRequest {
  mode: "save" | "copy";
  rect: PageRect;
  name?: string;
}

export interface ShareImagesRequest {
  mode: "save" | "copy" | "share";
  /** One to ten PNG pictures, in Base64. */
  images: string[];
  name?: string;
  at?: { x: number; y: number };
}
