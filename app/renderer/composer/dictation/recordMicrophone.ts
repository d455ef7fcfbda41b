export interface MicrophoneTake {
  since: number;
  /** How loud it is just now, from 0 to 1. */
  level: () => number;
  /** Also where the microphone was unplugged. */
  ended: Promise<unknown>;
  /** What was said, and how many seconds of it. */
  finish: () => Promise<{ bytes: Uint8Array; seconds: number }>;
  /** Lets go of the microphone. */
  drop: () => void;
}

/** Loud speech fills the meter. */
const gain = 4;

/** Records until it is told to finish. A window opens the microphone only on a press of a control that names it. */
export async function recordMicrophone(): Promise<MicrophoneTake> {
  // A browser tab has no such lock: it asks the person itself.
  const isWindow = 'arm' in desktop.microphone;
  if (isWindow) await desktop.microphone.arm();
  const release = () => void (isWindow && desktop.microphone.release().catch(console.warn));
  let stream: MediaStream;
  try {
    stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  } catch (failure) {
    release();
    throw failure;
  }
  const context = new AudioContext();
  const meter = context.createAnalyser();
  meter.fftSize = 1024;
  context.createMediaStreamSource(stream).connect(meter);
  const samples = new Float32Array(meter.fftSize);
  const recorder = new MediaRecorder(stream);
  const whole = new Promise<Blob>((settle) => {
    recorder.addEventListener('dataavailable', ({ data }) => settle(data), { once: true });
  });
  recorder.start();
  const since = Date.now();
  const drop = () => {
    if (recorder.state !== 'inactive') recorder.stop();
    for (const track of stream.getTracks()) track.stop();
    if (context.state !== 'closed') void context.close();
    release();
  };
  return {
    since,
    ended: whole,
    level() {
      meter.getFloatTimeDomainData(samples);
      const power = samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length;
      return Math.min(1, gain * Math.sqrt(power));
    },
    async finish() {
      const seconds = (Date.now() - since) / 1000;
      drop();
      return { bytes: new Uint8Array(await (await whole).arrayBuffer()), seconds };
    },
    drop,
  };
}
