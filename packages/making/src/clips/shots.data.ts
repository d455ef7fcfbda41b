/** What each move is asked for with; the model carries these out. `target`: where it ends, for the two that have one. */
export const cameraMoves = {
  // `satisfies` checks each entry against the wide signature without widening the table, so the
  // keys stay literal for `CameraMove`. A sentence that does not depend on the length may leave
  // out both parameters.
  static: () => 'The camera is locked off on a tripod and never moves.',
  'push-in': (seconds) => `Over the ${seconds} seconds the camera moves slowly and evenly towards the subject.`,
  'pull-out': (seconds) => `Over the ${seconds} seconds the camera moves slowly and evenly away from the subject.`,
  'pan-left': () => 'The camera stands still and turns slowly and evenly to the left.',
  'pan-right': () => 'The camera stands still and turns slowly and evenly to the right.',
  'tilt-up': () => 'The camera stands still and tilts slowly and evenly upwards.',
  'tilt-down': () => 'The camera stands still and tilts slowly and evenly downwards.',
  'truck-left': () => 'The camera slides evenly to the left, level, past the subject.',
  'truck-right': () => 'The camera slides evenly to the right, level, past the subject.',
  // The arc is a quarter turn whatever the length, so a longer shot asks for a slower circle: with
  // 8 it reads "Over the 8 seconds the camera circles a quarter of the way".
  orbit: (seconds) =>
    `Over the ${seconds} seconds the camera circles a quarter of the way around the subject, at one height.`,
  'crane-up': () => 'The camera rises evenly and keeps the subject in the middle.',
  follow: () => 'The camera follows the moving subject from behind at a steady distance.',
  handheld: () => 'Handheld: the camera stays in place and sways lightly, as a person breathes.',
  'whip-pan': (seconds, target = 'what stands beside the subject') =>
    `Halfway through the ${seconds} seconds the camera whips sideways in a blur and lands sharply on ${target}.`,
  'crash-zoom': (seconds, target = "the subject's face") =>
    `Halfway through the ${seconds} seconds the lens zooms in at once, in half a second, and closes on ${target}.`,
} as const satisfies Record<string, (seconds: number, target?: string) => string>;

export type CameraMove = keyof typeof cameraMoves;
/**
 * Must name the same moves whose functions take a second parameter. No type ties the two together,
 * so a new move with a target has to be entered in both places; the other functions ignore a
 * target passed to them.
 */
export const targetMoves: readonly CameraMove[] = ['whip-pan', 'crash-zoom'];

/**
 * Plain sentences rather than functions, because no look depends on the length of the shot.
 * `satisfies` again keeps the keys literal, so `Look` grows with the table.
 */
export const looks = {
  documentary: 'Available light, true colours, fine grain, as a documentary is shot.',
  cinema: 'Anamorphic lens, soft highlights, shallow focus, colours of a print.',
  'golden-hour': 'Low warm sun from behind, long shadows, light haze.',
  overcast: 'Soft grey daylight without shadows, muted colours.',
  night: 'Night, lit by few practical lamps, deep but open shadows.',
  noir: 'Black and white, hard light from one side, deep shadows.',
  'super-8': 'Super 8 film: warm faded colours, heavy grain, soft edges.',
  commercial: 'Bright even studio light, clean colours, everything that matters in sharp focus.',
} as const satisfies Record<string, string>;

export type Look = keyof typeof looks;
