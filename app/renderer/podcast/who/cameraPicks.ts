import type { CameraPick, CameraRow, Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { DoneStatus } from '../podcastStore.ts';

const MOST_PEOPLE = 8;

/** How many people there are to name: one for each microphone, or for each camera that shows somebody. */
export function seatCount({ mics, people = [], rows }: Pick<DoneStatus, 'mics' | 'people' | 'rows'>): number {
  const shown = Math.max(0, ...rows.map(({ seat }) => (seat ?? -1) + 1));
  const close = rows.filter(({ wide }) => !wide).length;
  const seats = mics >= 2 ? mics : Math.max(close, people.length);
  return Math.min(MOST_PEOPLE, Math.max(1, seats, shown));
}

export const seatsOf = (status: Pick<DoneStatus, 'mics' | 'people' | 'rows'>): Seat[] =>
  Array.from({ length: seatCount(status) }, (_, seat) => seat);

/** What was found out about a camera; undefined where that is nothing. */
export const pickOf = ({ confirmed, seat, wide }: CameraRow): CameraPick | undefined =>
  wide ? 'wide' : (seat ?? (confirmed ? null : undefined));

export type CameraPicks = Readonly<Record<string, CameraPick | undefined>>;

/** One camera alone is that of everybody: whoever was it before has to be asked about. */
export function withPick(picks: CameraPicks, camera: string, to: CameraPick | undefined): CameraPicks {
  const others = Object.entries(picks).map(([other, pick]) => [other, to === 'wide' && pick === to ? undefined : pick]);
  return { ...(Object.fromEntries(others) as CameraPicks), [camera]: to };
}

/** What was found out, or said before. Of several that may show everybody, the one that is called so does. */
export function firstPicks(rows: readonly CameraRow[]): CameraPicks {
  const isCalledWide = ({ camera }: CameraRow) => /wide|total|master/i.test(camera);
  const inOrder = rows.toSorted((one, other) => Number(isCalledWide(one)) - Number(isCalledWide(other)));
  return inOrder.reduce<CameraPicks>((picks, row) => withPick(picks, row.camera, pickOf(row)), {});
}

/** What a camera's row on the timeline is called: whom it shows, or the camera itself. */
export function rowName({ camera, seat, wide }: CameraRow, people: readonly string[] = []): string {
  return (wide ? 'Wide' : seat === null ? '' : people[seat]?.trim()) || camera;
}

/** A pick as the value of a control, which must be a text. */
export const pickKey = (pick: CameraPick | undefined): string => (pick === undefined ? '' : String(pick));
export const readPick = (key: string): CameraPick => (key === 'wide' ? key : key === 'null' ? null : Number(key));

/** Cameras that show the same person, a list for each. */
export function twinsIn(picks: CameraPicks): { seat: Seat; cameras: string[] }[] {
  const seats = new Set(Object.values(picks));
  return [...seats].flatMap((seat) => {
    const cameras = Object.keys(picks).filter((camera) => picks[camera] === seat);
    return typeof seat === 'number' && cameras.length > 1 ? [{ seat, cameras }] : [];
  });
}

/** Where people are told by name: in the episode, or in the recording as long as there is none. */
export const introductionsOf = ({ episode, introductions }: Pick<DoneStatus, 'episode' | 'introductions'>) =>
  (episode ? episode.introductions : introductions) ?? [];

/** Says what the person has to do about the guesses. */
export function whoLine(status: DoneStatus): string {
  const { mics, people = [], rows } = status;
  const introduced = new Set(introductionsOf(status).map(({ name }) => name));
  const fromIntro = people.some((name) => introduced.has(name));
  const fix = "Fix anything that's wrong.";
  const name = 'Name each person, or leave a name for later.';
  const isMatched = rows.every((row) => pickOf(row) !== undefined && pickOf(row) !== null);
  if (isMatched && mics >= 2)
    return fromIntro
      ? `Zibbo matched faces to mics and took the names from the intro. ${fix}`
      : `Zibbo matched faces to mics. ${name}`;
  if (isMatched) return fromIntro ? `Zibbo took the names from the intro. ${fix}` : name;
  const took = fromIntro ? 'Zibbo took the names from the intro. ' : '';
  return `${took}Zibbo could not tell who every camera shows: pick ${mics >= 2 ? 'the mic' : 'the person'} each one is on, then the names.`;
}
