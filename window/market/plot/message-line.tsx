import { Button } from "../../widgets/button.tsx";
import { note, quickMessage } from "../messages.ts";

export function MessageLine() {
  const quick = quickMessage.use();
  const noted = note.use();
  const text = quick?.text ?? noted?.text;
  if (!text) return null;
  return (
    <p className="mk-message" role={quick?.bad ? "alert" : "status"}>
      {text}
      {quick?.action && (
        <Button small onClick={quick.action.run}>
          {quick.action.label}
        </Button>
      )}
    </p>
  );
}
