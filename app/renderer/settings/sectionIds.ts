/** In the order in which they are listed and searched. Other screens lead to them by these names. */
export const sectionIds = [
  ...(['general', 'appearance', 'agent', 'shortcuts', 'voices', 'storage', 'usage'] as const),
  ...(['account', 'api-key', 'cloud', 'privacy', 'updates'] as const),
];

export type SectionId = (typeof sectionIds)[number];
