import { type ReactNode, useEffect, useId, useState } from "react";
import { Floating } from "./floating.tsx";
import "./tip.css";

type Side = "right" | "left" | "bottom" | "top";

interface TipProps {
  text: ReactNode;
  side?: Side;
  /** The control's own name already says all of the text: it isn't read out a second time. */
  named?: boolean;
  children: ReactNode;
}

/** Shows a text beside its one child control while the pointer rests on it or the keyboard is there; Escape hides it. */
export function Tip({ text, side = "bottom", named = false, children }: TipProps) {
  const [control, setControl] = useState<Element | null>(null);
  const id = useId();
  const hide = () => setControl(null);

  useEffect(() => {
    if (!control || named) return;
    control.setAttribute("aria-describedby", id);
    return () => control.removeAttribute("aria-describedby");
  }, [control, named, id]);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only watches the control inside it
    <span
      className="tip-anchor"
      onPointerOver={(event) => setControl(event.currentTarget.firstElementChild)}
      onPointerOut={(event) => !event.currentTarget.contains(event.relatedTarget as Node | null) && hide()}
      onPointerDown={hide}
      onFocus={(event) => event.target.matches(":focus-visible") && setControl(event.currentTarget.firstElementChild)}
      onBlur={hide}
    >
      {children}
      {control && text && (
        <Floating
          passive
          anchor={control}
          placement={side}
          gap={8}
          id={id}
          role="tooltip"
          className="tip"
          onClose={hide}
        >
          {text}
        </Floating>
      )}
    </span>
  );
}
