// From what was played to a sound file: the room, the loudness, the bytes.
import { RATE } from './sounds.mjs';

export const stereo = (size) => [new Float32Array(size), new Float32Array(size)];

/** A room: echoes that feed on themselves, scattered until they are no echoes any more. */
export function reverberate(input, size) {
  return input.map((channel, side) => {
    const out = new Float32Array(size);
    // The deep is left out: in a room it only booms.
    let deep = 0;
    const thin = channel.map((sample) => sample - (deep += 0.028 * (sample - deep)));
    for (const delay of [1_687, 1_601, 2_053, 2_251, 1_907, 1_783]) {
      const line = new Float32Array(delay + side * 29);
      let [i, dull] = [0, 0];
      for (let n = 0; n < size; n++) {
        const sample = line[i];
        dull = sample * 0.7 + dull * 0.3;
        line[i] = thin[n] + dull * 0.84;
        out[n] += sample / 6;
        i = i + 1 === line.length ? 0 : i + 1;
      }
    }
    for (const delay of [605, 480, 245]) {
      const line = new Float32Array(delay + side * 23);
      let i = 0;
      for (let n = 0; n < size; n++) {
        const sample = line[i];
        line[i] = out[n] + sample * 0.5;
        out[n] = sample - out[n] * 0.5;
        i = i + 1 === line.length ? 0 : i + 1;
      }
    }
    return out;
  });
}

/** Evenly loud whatever is played, without a peak that would be cut off; the last moment fades. */
export function finish(channels, seconds, { fadeIn = 0.01, fadeOut = 0.6 }) {
  let [sum, count] = [0, 0];
  for (const channel of channels)
    for (let i = 0; i < channel.length; i++)
      if (Math.abs(channel[i]) > 0.01) [sum, count] = [sum + channel[i] ** 2, count + 1];
  const gain = 0.16 / (Math.sqrt(sum / Math.max(1, count)) || 1);
  return channels.map((channel) =>
    channel.map((sample, i) => {
      const t = i / RATE;
      return 0.94 * Math.tanh(sample * gain) * Math.min(1, t / fadeIn, (seconds - t) / fadeOut);
    }),
  );
}

export function toWav([left, right]) {
  const bytes = Buffer.alloc(44 + left.length * 4);
  bytes.write('RIFF', 0);
  bytes.writeUInt32LE(bytes.length - 8, 4);
  bytes.write('WAVEfmt ', 8);
  bytes.writeUInt32LE(16, 16);
  for (const [at, value] of [
    [20, 1],
    [22, 2],
    [32, 4],
    [34, 16],
  ])
    bytes.writeUInt16LE(value, at);
  bytes.writeUInt32LE(RATE, 24);
  bytes.writeUInt32LE(RATE * 4, 28);
  bytes.write('data', 36);
  bytes.writeUInt32LE(left.length * 4, 40);
  for (let i = 0; i < left.length; i++) {
    bytes.writeInt16LE(Math.round(left[i] * 32_767), 44 + i * 4);
    bytes.writeInt16LE(Math.round(right[i] * 32_767), 46 + i * 4);
  }
  return bytes;
}
