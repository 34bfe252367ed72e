import "./toast.css";

/** Tells in passing that something was done. Always there, so that a screen reader hears what comes into it. */
export function Toast({ text }: { text: string | undefined }) {
  return (
    <p className="toast" role="status">
      {text}
    </p>
  );
}
