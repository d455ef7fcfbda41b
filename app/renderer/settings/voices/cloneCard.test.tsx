/*
 * Tests CloneCard from recording to finished voice, with the microphone, audio context and desktop
 * bridge replaced by stubs. Before each test the card is rendered and Record pressed, so every
 * test begins in the middle of a take. Time passes by moving a faked date, and readFor ends the
 * take at the wanted length. The clone and made mocks then show what was sent and whether a voice
 * came of it.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CloneCard } from './CloneCard.tsx';

/** A microphone whose recording arrives when it is stopped. */
let unplug: () => void;
class Recorder extends EventTarget {
  state = 'recording';
  constructor() {
    super();
    // Lets a test end the newest recorder from outside, as a lost device would, without pressing
    // Stop.
    unplug = () => this.stop();
  }
  start() {}
  stop() {
    this.state = 'inactive';
    // The blob must hold something, because a take of zero bytes is refused as nothing recorded.
    this.dispatchEvent(Object.assign(new Event('dataavailable'), { data: new Blob(['sound']) }));
  }
}
class Sound {
  state = 'running';
  createAnalyser = () => ({});
  createMediaStreamSource = () => ({ connect() {} });
  close = async () => {};
}

const clone = vi.fn();
const made = vi.fn();
/**
 * The async act lets the promises started by the click settle before the test looks at the screen.
 */
const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
/**
 * getByRole throws when the button is missing, so this also proves that it is there.
 */
const isOff = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name }).disabled;

beforeEach(async () => {
  vi.stubGlobal('matchMedia', () => ({ matches: true, addEventListener() {}, removeEventListener() {} }));
  vi.stubGlobal('desktop', { voices: { clone }, microphone: {} });
  vi.stubGlobal('MediaRecorder', Recorder);
  vi.stubGlobal('AudioContext', Sound);
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: async () => ({ getTracks: () => [] }) } });
  // Only the date is faked: intervals and promises run as usual, and setSystemTime alone makes a
  // take long.
  vi.useFakeTimers({ toFake: ['Date'] });
  URL.createObjectURL = () => 'blob:take';
  URL.revokeObjectURL = () => {};
  await act(async () => void render(<CloneCard defaultName="Mara's voice" onMade={made} />));
  await press('Record');
});
afterEach(() => {
  cleanup();
  vi.clearAllMocks();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

async function readFor(seconds: number) {
  vi.setSystemTime(Date.now() + seconds * 1000);
  await press('Stop');
}

test('a voice is made with a name and a yes, and what was recorded stays when that fails', async () => {
  await readFor(47);
  expect(isOff('Make the voice')).toBe(true);
  await act(async () => void fireEvent.click(screen.getByRole('checkbox')));
  const name = screen.getByLabelText('Name of the voice');
  // 65 letters are one too many and spaces alone count as no name, but 66 characters pass when
  // trimming leaves 64.
  for (const [typed, off] of [
    ['x'.repeat(65), true],
    ['   ', true],
    [` ${'x'.repeat(64)} `, false],
  ] as const) {
    await act(async () => void fireEvent.change(name, { target: { value: typed } }));
    expect(isOff('Make the voice')).toBe(off);
  }
  // Reading it again costs neither the name nor the yes.
  await press('Again');
  await readFor(50);
  // Refused once and then accepted: the second press works without a new recording, which shows
  // that the take, name and consent were kept.
  clone.mockResolvedValueOnce({ at: 'refused', message: 'Zentrik is busy.' });
  await press('Make the voice');
  expect(screen.getByRole('alert').textContent).toBe('Zentrik is busy.');
  clone.mockResolvedValueOnce({ at: 'ready', value: { voice_id: 'v', name: 'x' } });
  await press('Make the voice');
  expect(clone).toHaveBeenLastCalledWith(expect.objectContaining({ name: 'x'.repeat(64), consent: true }));
  expect(made).toHaveBeenCalledOnce();
  expect(isOff('Record')).toBe(false);
});

test('a recording that cannot be played makes no voice', async () => {
  await readFor(50);
  // The browser's own error event on the audio element stands for a recording it cannot decode.
  await act(async () => void fireEvent.error(document.querySelector('audio')!));
  expect(screen.queryByText('Make the voice')).toBeNull();
  expect(isOff('Record again')).toBe(false);
});

test('a short take makes no voice', async () => {
  // 14 seconds is below the 30 a voice needs.
  await readFor(14);
  expect(document.body.textContent).toContain('14 seconds is too short');
  expect(screen.queryByText('Make the voice')).toBeNull();
  await press('Record again');
  // Stop is enabled only while recording, so this shows that the second take has truly begun.
  expect(isOff('Stop')).toBe(false);
});

test('a microphone that is unplugged ends the take, which is kept', async () => {
  // 40 seconds is long enough for a voice, so only the consent is still missing once the device is
  // gone.
  vi.setSystemTime(Date.now() + 40_000);
  await act(async () => unplug());
  await act(async () => void fireEvent.click(screen.getByRole('checkbox')));
  expect(isOff('Make the voice')).toBe(false);
});
