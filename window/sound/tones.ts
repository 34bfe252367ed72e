export interface Tone {
  /** In Hz. */
  pitch: number;
  /** The pitch that it slides to. */
  slide?: number;
  /** Seconds from the sound's start. */
  after: number;
  seconds: number;
  /** Its greatest loudness, from 0 to 1. */
  peak: number;
}

interface Voice {
  wave: OscillatorType;
  /** Seconds in which a tone swells to its peak. */
  attack: number;
}

const SILENCE = 0.0001;
const LEAD_SECONDS = 0.02;

let context: AudioContext | undefined;

function startTone(output: AudioContext, start: number, tone: Tone, { wave, attack }: Voice): OscillatorNode {
  const begin = start + tone.after;
  const end = begin + tone.seconds;
  const shape = output.createGain();
  shape.connect(output.destination);
  shape.gain.setValueAtTime(SILENCE, begin);
  shape.gain.exponentialRampToValueAtTime(tone.peak, begin + attack);
  shape.gain.exponentialRampToValueAtTime(SILENCE, end);
  const note = output.createOscillator();
  note.type = wave;
  note.connect(shape);
  note.frequency.setValueAtTime(tone.pitch, begin);
  if (tone.slide) note.frequency.exponentialRampToValueAtTime(tone.slide, begin + 0.8 * tone.seconds);
  note.start(begin);
  note.stop(end + 0.05);
  return note;
}

/** Plays them once, and answers how to cut them short. */
export function playTones(tones: readonly Tone[], voice: Voice): () => void {
  const notes: OscillatorNode[] = [];
  try {
    context ??= new AudioContext();
    if (context.state === "suspended") context.resume().catch(() => {});
    const start = context.currentTime + LEAD_SECONDS;
    for (const tone of tones) if (tone.peak > 0) notes.push(startTone(context, start, tone, voice));
  } catch {
    // A computer without sound stays silent.
  }
  return () => {
    for (const note of notes) note.stop();
  };
}
