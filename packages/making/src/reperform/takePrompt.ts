/**
 * Writes the text that asks a video model for one take. Free text passes through `clean` and
 * becomes sentences between fixed ones, which refer to the pictures, the video and the sound by
 * numbered tags. What the lips do depends on `line` and `hasSound` together.
 */
interface Performance {
  /** What the shot shows. */
  shot?: string | undefined;
  person?: string | undefined;
  /** How many of the references show them. */
  pictures: number;
  delivery?: 'says' | 'sings' | undefined;
  /**
   * Left out, the lips follow the sound if there is any; an empty line means silence even with
   * sound.
   */
  line?: string | undefined;
  moves?: string | undefined;
  hasSound: boolean;
  language?: string | undefined;
}

/**
 * Brackets mark tags in the prompt, so they are taken out of free text: `<Picture 2>` becomes the
 * plain words Picture 2.
 */
const clean = (text: string) =>
  text
    .replaceAll(/[<>[\]]/g, ' ')
    .replaceAll(/\s+/g, ' ')
    .trim();
const sentence = (text: string) => (/[.!?]$/.test(text) ? text : `${text}.`);

/** In the form that the model reads when nobody rewrites it. */
export function takePrompt({
  delivery = 'says',
  hasSound,
  language = 'English',
  line,
  moves,
  person = 'the person in the photographs',
  pictures,
  shot = '',
}: Performance): string {
  const shown = pictures > 1 ? `<Picture 1> to <Picture ${pictures}>` : '<Picture 1>';
  const lines = [
    '[Shot 1] Live-action, one take without a cut.',
    ...(clean(shot) ? [sentence(clean(shot))] : []),
    `The performer (S1) is ${clean(person)}, with exactly the face and hair of ${shown}.`,
    'Camera, framing, place, light, posture, gestures and the turning of the head follow <Video 1> frame by frame; the blurred face in it is replaced by the face of S1, sharp and in full detail.',
    ...(moves?.trim() ? [sentence(clean(moves))] : []),
  ];
  const lips = hasSound ? ', with the lips in time with <Audio 1>' : '';
  if (line?.trim()) lines.push(`S1 ${delivery} exactly and only${lips}: <d>[${clean(language)}] ${clean(line)}</d>`);
  else if (line === undefined && hasSound) lines.push('The lips of S1 move in time with <Audio 1>.');
  else lines.push('S1 stays silent with closed lips.');
  return [
    `integrated_multimodal_description: ${lines.join(' ')}`,
    '',
    `overall_soundscape: ${hasSound ? '<Audio 1>' : 'Natural ambient sound of the scene.'}`,
    '',
    'non_diegetic_music: N/A',
  ].join('\n');
}
