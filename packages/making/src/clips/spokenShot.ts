interface Shot {
  /** What is spoken in, in English. */
  language?: string | undefined;
  isLast: boolean;
  /** The first of its references is the picture that it begins with. */
  hasFirstPicture: boolean;
}

const line = /["“«]([^"”»]{2,})["”»]\s*([.!?]?)/;
const speech =
  /\b(?:says?|saying|speaks?|speaking|talks?|talking|tells?|asks?|answers?|sings?|singing|shouts?|whispers?)\b/i;
const silence =
  /\b(?:silent(?:ly)?|without (?:a word|speaking|talking)|no (?:dialogue|speech|talking)|nobody speaks)\b/i;
const music = /\b(?:music|soundtrack|score|melody|song|strings|piano|drums?|synths?)\b/i;
/** Somebody in the picture makes it, or there is none. */
const heardThere = /\b(?:plays?|playing|sings?|singing|dances?|radio|band|musician|busker)\b|\b(?:no|without) music\b/i;

const clean = (text: string) =>
  text
    .replaceAll(/[<>[\]]/g, ' ')
    .replaceAll(/\s+/g, ' ')
    .trim();

/** A prompt in the form that the model reads when nobody rewrites it: what is seen, what is heard, what is played to it. */
export function spokenShot(text: string, { hasFirstPicture, isLast, language = 'English' }: Shot): string {
  const spoken = line.exec(text);
  const after = spoken ? text.slice(spoken.index + spoken[0].length) : '';
  const stop = spoken?.[2] || (/^\s*\p{Lu}/u.test(after) ? '.' : '');
  const acted = clean(spoken ? `${text.slice(0, spoken.index)}the line${stop}${after}` : text);
  const lines = ['[Shot 1] Live-action, cinematic.'];
  if (spoken)
    lines.push(
      `The speaker (S1) says exactly and only, from the very first frame: <d>[${clean(language)}] ${clean(spoken[1]!)}</d>`,
      acted,
      isLast
        ? 'After the line, the speaker stays silent, lips closed, holding still until the end.'
        : 'After the line, the speaker stays silent, lips closed, still moving naturally with the shot.',
    );
  else {
    lines.push(acted);
    if (silence.test(text) && !speech.test(text.replace(silence, '')))
      lines.push(
        'Everyone in the shot stays completely silent with lips closed the whole time, only blinking and breathing naturally.',
      );
  }
  const played = acted.split(/(?<=[.!?])\s+/).filter((one) => music.test(one) && !heardThere.test(one));
  return [
    ...(hasFirstPicture
      ? [
          'For the target video, at 0.00 seconds into the target video, <Picture 1> (from [Shot 1]) is fully referenced.',
          '',
        ]
      : []),
    `integrated_multimodal_description: ${lines.join(' ')}`,
    '',
    'overall_soundscape: Natural ambient sound of the scene.',
    '',
    `non_diegetic_music: ${played.join(' ') || 'N/A'}`,
  ].join('\n');
}
