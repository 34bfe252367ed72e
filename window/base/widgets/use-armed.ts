import { useEffect, useState } from "react";

const ARM_MS = 500;

/** False for a moment after the view appears: a press that was meant for what stood there before must send nothing. */
export function useArmed(atOnce = false): boolean {
  const [armed, setArmed] = useState(atOnce);
  useEffect(() => {
    const timer = setTimeout(() => setArmed(true), ARM_MS);
    return () => clearTimeout(timer);
  }, []);
  return armed;
}
