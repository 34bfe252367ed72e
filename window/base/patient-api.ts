import { API_TABLE, type WindowApi } from "../../shared/api.ts";
import { LOCKED, type PinView } from "../../shared/pin.ts";

type Request = (...args: unknown[]) => Promise<unknown>;

/**
 * What the PIN lock keeps from being asked is asked again once it is open. So nothing in the window has to know of the
 * lock: what it reads comes later.
 */
export function patient(api: WindowApi): WindowApi {
  let opened: Promise<void> | undefined;
  /** Whoever asks the same again and again meanwhile waits for one answer. */
  const waiting = new Map<string, Promise<unknown>>();

  const untilOpen = () => {
    opened ??= new Promise<void>((resolve) => {
      const look = ({ locked }: PinView) => {
        if (locked || !opened) return;
        opened = undefined;
        stop();
        resolve();
      };
      const stop = api.onPin(look);
      // The lock may have been opened just before `onPin` began to listen.
      void api.pinState().then(look);
    });
    return opened;
  };

  const requests = Object.entries(API_TABLE).filter(([, [kind]]) => kind === "request");
  const patiently = requests.map(([name]) => {
    const ask: Request = async (...args) => {
      try {
        return await (api as unknown as Record<string, Request>)[name](...args);
      } catch (error) {
        if ((error as Error).name !== LOCKED) throw error;
      }
      const question = JSON.stringify([name, args]);
      const answer =
        waiting.get(question) ??
        untilOpen().then(() => {
          waiting.delete(question);
          return ask(...args);
        });
      waiting.set(question, answer);
      return answer;
    };
    return [name, ask];
  });
  return Object.setPrototypeOf(Object.fromEntries(patiently), api);
}
