/** What a moment does in a film, in the order in which films have them. "a-roll" is somebody's own recording, cut. */
export const momentRoles = {
  opening: 'Openings',
  title: 'Titles',
  number: 'Numbers',
  map: 'Maps',
  quote: 'Quotes',
  transition: 'Transitions',
  captions: 'Captions',
  ending: 'Endings',
  'a-roll': 'Footage',
} as const;

export type MomentRole = keyof typeof momentRoles;
