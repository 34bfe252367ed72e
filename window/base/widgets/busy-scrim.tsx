import { useEffect, useId, useRef, useState } from "react";
import { Modal } from "./modal.tsx";
import "./busy-scrim.css";

/** The flag, kept on for long enough that what it shows can be read. */
export function useMinVisible(flag: boolean, minimum = 700): boolean {
  const [held, setHeld] = useState(flag);
  const since = useRef(0);
  useEffect(() => {
    if (flag) {
      since.current = performance.now();
      setHeld(true);
      return;
    }
    const timer = setTimeout(() => setHeld(false), since.current + minimum - performance.now());
    return () => clearTimeout(timer);
  }, [flag, minimum]);
  return flag || held;
}

/** Holds the whole window while something is waited for. */
export function BusyScrim({ open, title, detail }: { open: boolean; title: string; detail?: string }) {
  const id = useId();
  if (!open) return null;
  return (
    <Modal titleId={id} className="busy-scrim" urgent>
      <span className="busy-scrim-spinner" />
      <div aria-live="assertive">
        <h2 id={id}>{title}</h2>
        {detail && <p className="muted">{detail}</p>}
      </div>
    </Modal>
  );
}
