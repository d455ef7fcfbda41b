/** What says nothing about a clip, in titles and as its beginning. */
export const stopWords = new Set(
  (
    'the a an and or but so if then than that this these those with without from into onto over under about just very ' +
    'really also not you your yours they them their there here what when where which who how why for are was were been ' +
    "being have has had having does did doing can could should would will its it's i'm i've i'll you're we're they're " +
    "don't doesn't didn't isn't aren't wasn't can't won't like some any all more most much many even still only such each " +
    'both other another'
  ).split(' '),
);

/** Who begins like that goes on from something that the clip does not have. */
export const weakOpeners = new Set(
  'and but so or because which yeah yes no right okay ok well um uh also then anyway it that he she they'.split(' '),
);

/** Words about the recording, sponsors and other shows: nobody wants them as a clip. */
export const bannedPhrases = [
  ...['sponsor', 'promo code', 'discount code', 'link in the description', 'subscribe', 'like and follow'],
  ...['are we recording', 'is this thing on', 'cut that out', 'can we cut', 'next episode', 'last episode'],
];

export const profaneWords =
  /\b(?:fuck\w*|motherfuck\w*|shit\w*|bullshit|bitch\w*|asshole\w*|cunt\w*|dick(?:head)?s?|bastards?|goddamn\w*)\b/i;

/** Whoever says such a thing has a point. */
export const strongWords =
  /\b(?:never|always|nobody|everybody|biggest|worst|best|secret|truth|mistake|wrong|impossible|changed|only one|first time|million|billion|percent|\d[\d,.]*)\b/i;

/** Something is about to turn. */
export const turnWords =
  /^(?:but then|and then|suddenly|the problem is|the thing is|here's the thing|what happened|until)\b/i;
