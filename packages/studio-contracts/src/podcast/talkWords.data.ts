/**
 * What people say without meaning it. Recognisers set such words apart with commas, and only then they are taken for empty:
 * in "you know each one of them" somebody knows. Words are written as `plainWord` gives them.
 */
export const fillerPhrases = [
  ...['you know', 'i mean', 'like', 'sort of', 'kind of', 'you see', 'or whatever', 'basically'],
  ...['sozusagen', 'quasi', 'halt', 'weißt du', 'ich mein', 'ich meine', 'sag ich mal'],
  ...['genre', 'tu vois', 'tu sais', 'vous voyez', 'en fait', 'du coup'],
  ...['o sea', 'sabes', 'digamos', 'es decir', 'este'],
  ...['cioè', 'diciamo', 'praticamente', 'tipo', 'né', 'sabe', 'quer dizer'],
];

/** Sounds of thinking that are answers too. They go only out of the middle of what somebody says. */
export const answeringSounds = new Set('ah eh ehm hm hmm mhm mm öh'.split(' '));

/** Said twice on purpose, or by the grammar. */
export const mayBeDoubled = new Set(
  [
    'no yes yeah yep nope ok okay right well wow oh ha haha hey hello hi bye please wait stop go come there now never ever again',
    'very really so too much many more way far long big little old real just all always that had is her blah la knock hear',
    'one two three four five six seven eight nine ten twenty thirty hundred zero',
    'ja nein doch so sehr ganz viel viele immer nie die der das sie eins zwei drei vier fünf sechs sieben acht neun zehn',
    'oui non si très trop nous vous un deux trois quatre cinq sí muy no más nunca dos tres cuatro cinco',
    'sì molto piano via due tre quattro sim não muito bem',
  ]
    .join(' ')
    .split(' '),
);

/** "Year after year", "over and over": between these, a word is said again on purpose. */
export const goesOnWith = new Set('and after by upon und nach für um et après y tras e dopo'.split(' '));

/**
 * What is said around a recording, not in it: in small letters, without signs and apostrophes. Each stands in a sentence of
 * its own, or nearly: "let's go" begins a talk, "let's go to the harbour" does not.
 */
export const setupPhrases = {
  /** About the devices. */
  technical: [
    ...['are we rolling', 'we are rolling', 'were rolling', 'are we recording', 'we are recording', 'were recording'],
    ...[
      'is it recording',
      'is this recording',
      'is this thing on',
      'is this on',
      'mic check',
      'sound check',
      'testing',
    ],
    ...['can you hear me', 'can you hear yourself', 'say something', 'closer to the mic', 'check your levels'],
    ...['läuft die aufnahme', 'nehmen wir auf', 'nimmt es auf', 'hörst du mich', 'tonprobe', 'läuft die kamera'],
    ...['ça enregistre', 'on enregistre', 'tu mentends', 'estamos grabando', 'está grabando', 'me oyes'],
  ],
  /** About beginning. */
  starts: [
    ...[
      'shall we',
      'shall we start',
      'shall we begin',
      'lets start',
      'lets begin',
      'lets go',
      'lets do it',
      'here we go',
    ],
    ...['sollen wir', 'wollen wir', 'fangen wir an', 'dann los', 'on commence', 'on y va', 'empezamos', 'vamos'],
  ],
  /** The first words of the talk itself. */
  greetings: [
    ...[
      'welcome',
      'hello',
      'hi everyone',
      'hi everybody',
      'good morning',
      'good evening',
      'good afternoon',
      'my guest',
    ],
    ...['willkommen', 'hallo', 'guten tag', 'guten morgen', 'guten abend', 'mein gast', 'bienvenue', 'bonjour'],
    ...['bienvenidos', 'bienvenidas', 'hola', 'buenos días', 'buenas tardes'],
  ],
  /** The talk is over. */
  ends: [
    ...[
      'thats a wrap',
      'stop the recording',
      'stop recording',
      'you can stop it',
      'did we get it',
      'are we still recording',
    ],
    ...[
      'i think we have it',
      'i think weve got it',
      'stopp die aufnahme',
      'aufnahme stopp',
      'coupez',
      'corta la grabación',
    ],
  ],
  /** Only the sentence itself goes. */
  asides: [
    ...['cut that out', 'edit that out', 'take that out', 'we can cut that', 'you can cut that', 'dont use that'],
    ...[
      'let me start again',
      'let me start over',
      'let me say that again',
      'can i start again',
      'ill start again',
      'take two',
    ],
    ...[
      'schneid das raus',
      'das schneiden wir raus',
      'ich fang nochmal an',
      'ich fange nochmal an',
      'nochmal von vorn',
    ],
    ...['on coupera ça', 'je recommence', 'eso lo cortamos', 'empiezo otra vez'],
  ],
} as const satisfies Record<string, readonly string[]>;
