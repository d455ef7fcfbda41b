/** Brands that show what a kit does, until the person's own site takes their place. */
export const exampleLooks = [
  { name: 'Holm Ferries', main: '#1d3b53', second: '#f2a65e', full: 'a ferry line' },
  { name: 'Kiln Day', main: '#38585a', second: '#d8c7ad', full: 'a pottery' },
  { name: 'Side B', main: '#b8402a', second: '#f4c04b', full: 'a record shop' },
  { name: 'Night Bus', main: '#2f2a52', second: '#8fd0c8', full: 'a podcast' },
] as const;

export type ExampleLook = Record<'name' | 'main' | 'second', string>;
