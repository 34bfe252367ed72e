export const ZOOM_MAX = 4;
export const ZOOM_STEP = 1.25;
/** The first step from the whole picture is a large one. */
const FIRST_STEP = 2.2;

export interface Size {
  width: number;
  height: number;
}

export interface Point {
  x: number;
  y: number;
}

/** The picture's scale, and where its corner lies on the stage. */
export interface View extends Point {
  s: number;
}

/** The views that a picture can have on a stage. */
export function viewsOf(picture: Size, stage: Size) {
  const fitScale = Math.min(stage.width / picture.width, stage.height / picture.height, 1);
  const scaleWithin = (s: number) => Math.min(Math.max(s, fitScale), ZOOM_MAX);
  const place = (at: number, size: number, room: number) =>
    size <= room ? (room - size) / 2 : Math.min(Math.max(at, room - size), 0);

  /** A picture smaller than the stage is centred; a larger one leaves no gap at its edges. */
  function clampView(view: View): View {
    const s = scaleWithin(view.s);
    return { s, x: place(view.x, picture.width * s, stage.width), y: place(view.y, picture.height * s, stage.height) };
  }

  /** What lies under the point stays under it. */
  function zoomTo(view: View, scale: number, around: Point = { x: stage.width / 2, y: stage.height / 2 }): View {
    const s = scaleWithin(scale);
    const moved = (axis: keyof Point) => around[axis] - ((around[axis] - view[axis]) * s) / view.s;
    return clampView({ s, x: moved("x"), y: moved("y") });
  }

  return {
    fit: clampView({ s: fitScale, x: 0, y: 0 }),
    atFit: ({ s }: View) => s <= fitScale + 1e-6,
    clampView,
    zoomTo,
    stepIn: (view: View, around?: Point) => zoomTo(view, Math.max(view.s * ZOOM_STEP, fitScale * FIRST_STEP), around),
  };
}
