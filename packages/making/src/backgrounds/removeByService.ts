/*
 * Has a service cut the person out of a clip and joins the result with the clip's own sound. The
 * wanted stretch is first laid on whole frames; the same start and length then serve for the
 * upload, the order's key and the sound, which keeps picture and sound together. The upload is a
 * smaller copy without sound, made in the order's `body`. What comes back is written as a WebM
 * file, and the stretch that it really covers is returned with it.
 */
import { hashOf, type Payer } from '@vantora/account/paying/payer.ts';
import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { pictureDecoder, toEvenSize, toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { onFrames } from '@vantora/pictures/cutOutVideo.ts';
import { paidRoutes } from '@vantora/studio-contracts/account/paidRoutes.data.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { hashFile } from '@vantora/studio-server/files/hashing.ts';
import { copyFile, rename, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { MakingRoute } from '../orders.ts';
import { uploadAsset } from '../uploads/uploadAsset.ts';
import { bringUploaded } from '../uploads/uploadedOrder.ts';

export interface ServiceRemoval {
  file: string;
  /** As the person knows it. */
  name: string;
  /** Of the file; without it, all. */
  span?: { start: Seconds; end: Seconds | null } | null;
  /** An empty one on the project's disk. */
  folder: string;
  signal: AbortSignal;
  /** Of the work. */
  onProgress: (share: number) => void;
}

/**
 * `makeBackground` takes these parts too. `payer` gives `undefined` when nobody can pay, which
 * both refuse before they order.
 */
export interface RemovalParts {
  payer: () => Payer | undefined;
  serviceAddress: () => Promise<string | undefined>;
  pollMs?: number;
  pausesMs?: readonly number[];
}

/** The service makes none larger. */
const longestSide = 1920;
const waitMs = 30 * 60_000;
/**
 * `links` finds the address of the cut-out in the service's answer; an answer without layers gives
 * `undefined` there instead of throwing.
 */
const removals: MakingRoute = {
  route: paidRoutes.background.path,
  timeoutMs: 60_000,
  ending: '.webm',
  endings: ['.webm', '.mov', '.mp4'],
  links: ({ layers }) => [(layers as { foreground?: unknown } | undefined)?.foreground],
};

/**
 * A copy of a clip without its background, made by the service. Only the stretch that is wanted leaves, and is paid for: once
 * for each payer, whatever happens in between.
 */
export async function removeByService(
  project: Folder,
  { file, folder, name, onProgress, signal, span: wanted }: ServiceRemoval,
  { pausesMs, payer, pollMs = 3000, serviceAddress }: RemovalParts,
): Promise<{ file: string; covers: Span }> {
  const paying = payer();
  if (!paying) throw new Refusal('This needs a Zentrik account. Sign in, then try again.');
  const { audio, seconds, video } = await probe(file, signal);
  if (!video?.frameRate || seconds === null) throw new Refusal('This file holds no video that could be cut out.');
  const rate = video.frameRate.num / video.frameRate.den;
  // An end that is missing or lies past the file becomes the file's end, before both ends are laid
  // on frames.
  const span = onFrames({ start: wanted?.start ?? 0, end: Math.min(wanted?.end ?? seconds, seconds) }, rate);
  const stretch = ['-ss', span.start.toFixed(6), '-t', (span.frames / rate).toFixed(6)];
  const content = await hashFile(file, (await stat(file)).size);

  async function remove(): Promise<string> {
    let began: number | undefined;
    const brought = await bringUploaded(
      project,
      {
        key: `background ${content} ${span.start} ${span.frames}`,
        ...{ from: removals, fetchedAnew: true, name: () => 'front' },
        late: 'Removing the background took too long, so it was stopped.',
        // Cuts, shrinks and uploads the stretch, then gives the request. Its id comes from the
        // order's key, so the same key gives the same id.
        async body(by, key) {
          const small = join(folder, 'upload.mp4');
          // The box is never larger than the picture, so nothing is enlarged: 3840 × 2160 becomes
          // 1920 × 1080, and 640 × 360 stays. Even sides come last, since yuv420p needs them.
          const within = `scale='min(${longestSide},iw)':'min(${longestSide},ih)'`;
          const fit = `${within}:force_original_aspect_ratio=decrease,${toEvenSize}`;
          await runFfmpeg(
            [
              ...fileInput(file, ...pictureDecoder(video), ...stretch),
              ...['-an', '-vf', [...(await toneMap(file, video)), fit].join(), '-c:v', 'libx264', '-crf', '20'],
              ...['-preset', 'veryfast', '-pix_fmt', 'yuv420p', small],
            ],
            { signal },
          );
          onProgress(0.1);
          const asset = await uploadAsset(
            small,
            { by, name, type: 'video/mp4', serviceAddress, signal, pausesMs },
            paying!,
          );
          onProgress(0.3);
          return {
            video: { type: 'asset_id', asset_id: asset },
            layers: ['foreground'],
            request_id: hashOf(key),
          };
        },
      },
      paying!,
      {
        ...{ serviceAddress, signal, pausesMs },
        async importFile(made, called) {
          const kept = join(folder, called);
          await rename(made, kept).catch(async () => copyFile(made, kept));
          return kept;
        },
        between: pauses(),
      },
    );
    if (brought.state === 'done') return brought.files[0]!.path;
    throw new Refusal(brought.message!);

    /** It works about as long as the clip lasts; nobody is told how far it is. */
    function* pauses(): Generator<number, undefined> {
      began ??= Date.now();
      for (let now = Date.now(); now - began < waitMs; now = Date.now()) {
        // Creeps from 0.3 towards 0.9 without reaching it. For a clip of 2 seconds the pace is 5 +
        // 1.5 × 2 = 8 seconds: after 8 seconds it shows about 0.68.
        onProgress(0.9 - 0.6 * Math.exp(-(now - began) / 1000 / (5 + 1.5 * (span.frames / rate))));
        yield pollMs;
      }
    }
  }

  const front = await remove();
  const made = await probe(front, signal);
  const isWebm = /^vp[89]$/.test(made.video?.codec ?? '');
  // VP8 and VP9 fit into WebM as they are and are copied without loss. Anything else is encoded in
  // a pixel format with alpha, as the cut-out would otherwise lose its transparency.
  const coding = isWebm ? ['copy'] : ['libvpx-vp9', '-pix_fmt', 'yuva420p', '-crf', '22', '-b:v', '0', '-row-mt', '1'];
  const output = join(folder, 'cut-out.webm');
  // The picture comes from the service's file and the first sound track from the original, cut to
  // the same stretch. A clip without sound gets no sound mapping, which would fail.
  await runFfmpeg(
    [
      ...fileInput(front),
      ...fileInput(file, ...stretch),
      ...['-map', '0:v', ...(audio ? ['-map', '1:a:0'] : []), '-c:v', ...coding, '-c:a', 'libopus', output],
    ],
    { signal },
  );
  onProgress(1);
  // Can begin a little before the wanted start, so the cut-out has to be placed by `covers` and
  // not by the span asked for.
  return { file: output, covers: { start: span.start, end: span.end } };
}
