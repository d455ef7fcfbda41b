import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { Input, MATROSKA, MP4, QTFF, UrlSource, VideoSampleSink, WEBM, type VideoSample } from 'mediabunny';
import { mediaSourceOptions } from './mediaSource.ts';

/** A moment this soon after the last one is reached sooner by reading on than from its key frame. */
const READS_ON: Seconds = 0.5;

/** The picture track of a file. Its reads must come one after another. */
export async function openVideo(address: string) {
  const source = mediaSourceOptions('thumbnail');
  const input = new Input({ source: new UrlSource(address, source), formats: [MP4, QTFF, WEBM, MATROSKA] });
  const end = () => {
    source.cancelReads();
    input.dispose();
  };
  try {
    const track = await input.getPrimaryVideoTrack();
    if (!track || !(await track.canDecode())) throw new Error('Preview video unavailable');
    const [width, height, lead] = await Promise.all([
      track.getDisplayWidth(),
      track.getDisplayHeight(),
      track.getFirstTimestamp(),
    ]);
    const sink = new VideoSampleSink(track);
    let reader: { samples: AsyncGenerator<VideoSample, void>; reached: Seconds } | undefined;
    const stopReading = () => {
      void reader?.samples.return();
      reader = undefined;
    };

    /** The sample that is on the screen at `time`; its taker closes it. */
    async function sampleAt(time: Seconds): Promise<VideoSample> {
      const at = Math.max(lead, time);
      if (reader && (at < reader.reached || at > reader.reached + READS_ON)) stopReading();
      const { samples } = (reader ??= { samples: sink.samples(at), reached: at });
      for (let next = await samples.next(); !next.done; next = await samples.next()) {
        const reached = next.value.timestamp + next.value.duration;
        if (reader) reader.reached = reached;
        if (reached > at) return next.value;
        next.value.close();
      }
      stopReading();
      const last = await sink.getSample(at);
      if (!last) throw new Error('No preview frame at requested time');
      return last;
    }

    return {
      width,
      height,
      /** Upright, in the size that is asked for, and cut to it where its shape is another. */
      async pictureAt(time: Seconds, size = { width, height }) {
        const sample = await sampleAt(time);
        try {
          const canvas = new OffscreenCanvas(size.width, size.height);
          const context = canvas.getContext('2d');
          if (!context) throw new Error('Preview canvas unavailable');
          context.imageSmoothingQuality = 'high';
          sample.drawWithFit(context, { fit: 'cover' });
          return { image: canvas.transferToImageBitmap(), timestamp: sample.timestamp, duration: sample.duration };
        } finally {
          sample.close();
        }
      },
      close() {
        stopReading();
        end();
      },
    };
  } catch (failure) {
    end();
    throw failure;
  }
}

export type OpenVideo = Awaited<ReturnType<typeof openVideo>>;
