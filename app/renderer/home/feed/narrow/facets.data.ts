/** What a wall of ideas can be narrowed by, in the order in which it is offered. */
export const facets = {
  kind: { label: 'Kind', section: 'What it is' },
  part: { label: 'Part', section: 'What it is' },
  motion: { label: 'Motion', section: 'What it is' },
  shape: { label: 'Shape', section: 'How it looks' },
  colour: { label: 'Colour', section: 'How it looks' },
  length: { label: 'Length', section: 'How it looks' },
  video: { label: 'Video', section: 'Where it comes from' },
  saved: { label: 'Saved', section: 'Where it comes from' },
};

export type FacetKey = keyof typeof facets;
export const facetKeys = Object.keys(facets) as FacetKey[];
