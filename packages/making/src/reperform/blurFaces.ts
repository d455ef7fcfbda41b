import { fileInput } from '@vantora/ffmpeg/inputs.ts';
import { toneMap } from '@vantora/ffmpeg/pictures.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import type { Box, Seconds } from '@vantora/studio-contracts/units.ts';
import { replaceWhole } from '@vantora/system/files/writeWhole.ts';
import type { SourceStretch } from './joinTakes.ts';

/** In pixels of the source's frame; `t`: from the start of the stretch. */
export interface FaceBox extends Box {
  t: Seconds;
  sigma: number;
}

/** Of a guide: it only gives the movement. */
const shortSide = 720;
/** A box is covered from so long before it was found until so long after. */
const holdSeconds: Seconds = 0.25;

/** A stretch of the source in which nobody's face can be told any more. `matte`: the person, as a video with transparency. */
export async function blurFaces(
  { file, seconds, start }: SourceStretch,
  boxes: readonly FaceBox[],
  { matte, output, signal }: { output: string; matte: string | undefined; signal: AbortSignal },
): Promise<void> {
  const { video } = await probe(file, signal);
  if (!video?.frameRate) throw new Error('The source holds no video.');
  const { height, width } = video;
  const fps = `${video.frameRate.num}/${video.frameRate.den}`;
  const silence = ['-f', 'lavfi', '-i', 'anullsrc=r=48000:cl=stereo'];
  const person = boxes.length ? matte : undefined;
  const sigma = Math.max(0, ...boxes.map((box) => box.sigma));
  const looks = ['setpts=PTS-STARTPTS', ...(await toneMap(file, video)), 'format=yuv420p'].join();
  const small = `scale=${width > height ? `-2:${shortSide}` : `${shortSide}:-2`},setsar=1,format=yuv420p[out]`;
  const chains =
    person === undefined
      ? [`[0:v]${looks}[in]`, ...blurChains(boxes, sigma), `[blurred]${small}`]
      : [
          `[0:v]${looks},split[sharp][in]`,
          ...blurChains(boxes, sigma),
          [
            `[2:v]alphaextract,scale=${width}:${height},fps=${fps}`,
            `tpad=stop_mode=clone:stop_duration=${seconds.toFixed(3)},format=gray,gblur=sigma=${(0.3 * sigma).toFixed(1)}`,
            `lut=y='if(gt(val,6),255,0)',gblur=sigma=${Math.max(1, 0.2 * sigma).toFixed(1)},format=gbrp[mask]`,
          ].join(),
          '[sharp]format=gbrp[outside];[blurred]format=gbrp[inside]',
          `[outside][inside][mask]maskedmerge,format=yuv420p,${small}`,
        ];
  const length = seconds.toFixed(3);
  await replaceWhole(output, (temporary) =>
    runFfmpeg(
      [
        ...[...fileInput(file, '-ss', start.toFixed(3), '-t', length), ...silence],
        ...(person === undefined ? [] : fileInput(person, '-c:v', 'libvpx-vp9')),
        ...['-filter_complex', chains.join(';'), '-map', '[out]', '-map', '1:a', '-shortest', '-t', length],
        // It leaves this computer: where and when the source was filmed stays here.
        ...['-map_metadata', '-1', '-map_chapters', '-1'],
        ...['-c:v', 'libx264', '-crf', '26', '-preset', 'veryfast', '-pix_fmt', 'yuv420p'],
        ...['-c:a', 'aac', '-b:a', '64k', '-movflags', '+faststart', '-f', 'mp4', temporary],
      ],
      { signal },
    ),
  );
}

/** From [in] to [blurred]: each box shows a soft copy of the picture around its moment. */
function blurChains(boxes: readonly FaceBox[], sigma: number): string[] {
  if (!boxes.length) return ['[in]null[blurred]'];
  const copies = boxes.map((_, at) => `[c${at}]`).join('');
  return [
    '[in]split[base][copy]',
    `[copy]gblur=sigma=${sigma.toFixed(1)},split=${boxes.length}${copies}`,
    ...boxes.flatMap(({ height, t, width, x, y }, at) => {
      const time = `between(t,${Math.max(0, t - holdSeconds).toFixed(3)},${(t + holdSeconds).toFixed(3)})`;
      return [
        `[c${at}]crop=${width}:${height}:${x}:${y}[f${at}]`,
        `[${at ? `o${at - 1}` : 'base'}][f${at}]overlay=${x}:${y}:enable='${time}'[${at === boxes.length - 1 ? 'blurred' : `o${at}`}]`,
      ];
    }),
  ];
}
