/*
 * Takes one photo, video or voice recording from the computer's devices and hands it over as a
 * file. The effect opens the devices when the component is drawn and stops them when it goes, and
 * the one main button acts on the live stream: it captures a photo at once, or starts a recording
 * on the first press and ends it on the second. `onEnd` gets the file from the canvas or from the
 * recorder's data event, and nothing on Cancel.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { useEffect, useRef, useState } from 'react';
import { RunClock } from '../../runs/RunClock.tsx';

const byCamera = "Use your computer's camera";

/** `mark`: a window opens a device only on the press of a control that names it. */
export const takeKinds = {
  photo: {
    label: 'Take a photo',
    line: byCamera,
    icon: 'camera',
    video: true,
    audio: false,
    mark: { 'data-camera-control': '' },
  },
  video: {
    label: 'Record a video',
    line: byCamera,
    icon: 'record',
    video: true,
    audio: true,
    mark: { 'data-camera-control': 'sound' },
  },
  voice: {
    label: 'Record your voice',
    line: "Use your computer's microphone",
    icon: 'microphone',
    video: false,
    audio: true,
    mark: { 'data-microphone-control': '' },
  },
} as const;

/** A project tells sound from video by a file's ending. The first that the browser can write is taken. */
const formats = {
  video: [
    ['video/webm', 'webm'],
    ['video/mp4', 'mp4'],
  ],
  audio: [
    ['audio/mp4', 'm4a'],
    ['audio/ogg', 'ogg'],
  ],
} as const;

export type TakeKind = keyof typeof takeKinds;

/**
 * Three minutes.
 */
const longestTakeMs = 180_000;

/** One photo or recording. Camera and microphone are on only while this is drawn. `onEnd` without a file: given up. */
export function CameraTake({ kind, onEnd }: { kind: TakeKind; onEnd: (file?: File) => void }) {
  const picture = useRef<HTMLVideoElement>(null);
  const [stream, setStream] = useState<MediaStream | 'refused'>();
  const [recording, setRecording] = useState<{ recorder: MediaRecorder; since: number }>();
  const { audio, video } = takeKinds[kind];

  // Read by the recorder's listener, which outlives the drawing; state would be stale there.
  const isGone = useRef(false);
  useEffect(() => {
    let isOver = false;
    // The effect runs again when the devices asked for change, and its cleanup has set this to
    // true.
    isGone.current = false;
    const opened = openDevices(video, audio);
    opened.then(
      (live) => {
        // The devices can open after the component has gone. The cleanup below waits for the same
        // promise and stops the tracks, so nothing else is to be done here.
        if (isOver) return;
        // The video element is drawn before the stream is there, so the ref is set by now. For
        // voice there is none.
        if (picture.current) picture.current.srcObject = live;
        setStream(live);
      },
      () => setStream('refused'),
    );
    return () => {
      isOver = true;
      isGone.current = true;
      opened.then(
        (live) => live.getTracks().forEach((track) => track.stop()),
        () => {},
      );
      // Goes back to the desktop side only where it offers a release; a failure is logged, as
      // nobody is left to see it.
      const device = video ? desktop.camera : desktop.microphone;
      if ('release' in device) device.release().catch(console.warn);
    };
  }, [audio, video]);

  // A take that nobody ends ends by itself, and is kept.
  const recorder = recording?.recorder;
  useEffect(() => {
    if (!recorder) return;
    // The state is asked first because the person may have stopped it already. Stopping here
    // delivers the file just as the button does.
    const timer = setTimeout(() => recorder.state === 'recording' && recorder.stop(), longestTakeMs);
    return () => clearTimeout(timer);
  }, [recorder]);

  async function act(live: MediaStream) {
    const [mimeType, ending] = formats[video ? 'video' : 'audio'].find(([type]) =>
      MediaRecorder.isTypeSupported(type),
    ) ?? ['', 'webm'];
    // A second press ends the recording; the file then comes through the data event below.
    if (recorder) return recorder.stop();
    if (kind !== 'photo') {
      const begun = new MediaRecorder(live, { mimeType });
      begun.addEventListener('dataavailable', ({ data }) => {
        // Stopping the tracks on the way out also ends a running recorder, which still delivers
        // its data. That is given up and must not be handed over as an answer.
        if (!isGone.current) onEnd(new File([data], `${kind}-take.${ending}`, { type: data.type }));
      });
      // Started without a time slice, so the data comes in one piece when the recorder stops.
      begun.start();
      return setRecording({ recorder: begun, since: Date.now() });
    }
    // Uses the camera's own picture size, not the size on the page. The mirroring is only a style
    // of the preview, so the photo is not mirrored.
    const canvas = new OffscreenCanvas(picture.current!.videoWidth, picture.current!.videoHeight);
    canvas.getContext('2d')!.drawImage(picture.current!, 0, 0);
    onEnd(
      new File([await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.92 })], 'photo.jpg', {
        type: 'image/jpeg',
      }),
    );
  }

  // Voice has no picture to wait for. With the camera, the button stays busy until frames play, as
  // before that the video has no size to capture.
  const [isShowing, setShowing] = useState(!video);
  return (
    <div data-camera-take={kind} className="flex flex-col gap-1.5">
      {stream === 'refused' ? (
        <p role="alert" className="text-failed">
          The {video ? 'camera' : 'microphone'} could not be opened. Allow it for Vantora, or choose a file.
        </p>
      ) : (
        video && (
          <video
            ref={picture}
            aria-label="Camera preview"
            muted
            autoPlay
            playsInline
            onPlaying={() => setShowing(true)}
            className="aspect-video w-full -scale-x-100 rounded-[8px] bg-sunk object-cover"
          />
        )
      )}
      <div className="flex items-center gap-1.5">
        {stream !== 'refused' && (
          <Button autoFocus kind="solid" size="tool" busy={!stream || !isShowing} onClick={() => void act(stream!)}>
            {video && !isShowing ? 'Opening camera…' : kind === 'photo' ? 'Capture' : recording ? 'Stop' : 'Record'}
          </Button>
        )}
        <Button size="tool" onClick={() => onEnd()}>
          Cancel
        </Button>
        {recording && (
          <span className="figures ml-auto text-ink-2">
            <RunClock since={recording.since} />
          </span>
        )}
      </div>
    </div>
  );
}

/**
 * Arming has to be finished before the media request. If either rejects, the caller shows the
 * refusal.
 */
async function openDevices(video: boolean, audio: boolean): Promise<MediaStream> {
  // A window has to be let; a browser tab asks the person itself.
  if ('arm' in desktop.camera) await (video ? desktop.camera.arm(audio) : desktop.microphone.arm());
  return navigator.mediaDevices.getUserMedia({ video, audio });
}
