/** Why a moment was picked. The texts stand in clips and their posts, with " + " between them. */
export const reasons = {
  laughs: 'Laugh emotes',
  burst: 'Chat burst',
  raid: 'Raid',
  sound: 'Audio peak',
  viewers: 'Clipped by viewers',
};

/** What the pictures show, by the label that the model gives. */
export const labelReasons: Record<string, string> = {
  fight: 'A fight on screen',
  win: 'A win on screen',
  loss: 'A defeat on screen',
  crash: 'A crash on screen',
  scare: 'A scare on screen',
  funny: 'A reaction on screen',
};
/** For every other label. */
export const otherReason = 'Action on screen';

/** So seldom that they are named however sure the model is. */
export const alwaysNamed = new Set(['win', 'crash']);
/** Where nothing happens; a clip of it goes to the end. */
export const dullLabels = new Set(['menu', 'waiting', 'talking']);

export const reasonOf = (label: string): string => labelReasons[label] ?? otherReason;

/** Emotes and words with which a chat laughs. */
export const laughs =
  /\b(?:LUL|LULW|KEKW|OMEGALUL|PepeLaugh|ICANT|lol|lmao|lmfao|rofl|xd+|a?(?:ha){2,}h?|a?(?:je){2,}|k{4,}|w{4,})\b|[😂🤣]/iu;
