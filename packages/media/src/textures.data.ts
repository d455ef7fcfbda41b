/** Goes up with every change of a recipe: textures that films have keep their look. */
export const texturesVersion = 1;

export interface TextureRecipe {
  id: string;
  name: string;
  /** SVG filter that fills a white square; its noise joins at the edges. */
  filter: string;
  /** Drawn over it, or beneath a filter that bends it. */
  drawing?: string;
}

const noise = (frequency: string, octaves: number, seed: number, type = 'fractalNoise') =>
  `<feTurbulence type="${type}" baseFrequency="${frequency}" numOctaves="${octaves}" seed="${seed}" stitchTiles="stitch"/>`;
const lit = (depth: number, elevation: number) =>
  `<feDiffuseLighting lighting-color="#fff" surfaceScale="${depth}"><feDistantLight azimuth="45" elevation="${elevation}"/></feDiffuseLighting>`;
/** Grey from one channel: `contrast` times it, moved by `lift`. */
const grey = (contrast: number, lift: number) => {
  const row = `${contrast} 0 0 0 ${lift}`;
  return `<feColorMatrix type="matrix" color-interpolation-filters="sRGB" values="${row} ${row} ${row} 0 0 0 0 1"/>`;
};
const repeated = (size: number, shape: string) =>
  `<defs><pattern id="p" width="${size}" height="${size}" patternUnits="userSpaceOnUse">${shape}</pattern></defs><rect width="1024" height="1024" fill="url(#p)"/>`;

export const textures: readonly TextureRecipe[] = [
  { id: 'paper', name: 'Paper', filter: noise('0.04', 5, 3) + lit(1.6, 60) },
  { id: 'plaster', name: 'Plaster', filter: noise('0.006', 4, 8, 'turbulence') + lit(26, 54) },
  { id: 'smoke', name: 'Smoke', filter: noise('0.012', 6, 11) + grey(0.9, 0.28) },
  { id: 'brushed', name: 'Brushed metal', filter: noise('0.002 0.5', 3, 4) + grey(1.1, 0.2) },
  { id: 'grain', name: 'Film grain', filter: noise('0.7', 2, 5) + grey(2.4, -0.7) },
  {
    id: 'canvas',
    name: 'Canvas',
    filter: noise('0.5', 2, 7) + grey(0.3, 0.72),
    drawing: repeated(
      8,
      '<path d="M0 2h4M4 6h4" stroke="#000" stroke-opacity=".16" stroke-width="3"/><path d="M2 4v4M6 0v4" stroke="#000" stroke-opacity=".08" stroke-width="3"/>',
    ),
  },
  {
    id: 'halftone',
    name: 'Halftone',
    filter: '<feFlood flood-color="#fff"/>',
    drawing: repeated(16, '<circle cx="4" cy="4" r="3.2"/><circle cx="12" cy="12" r="3.2"/>'),
  },
  {
    id: 'hatching',
    name: 'Hatching',
    filter: '<feFlood flood-color="#fff"/>',
    drawing: repeated(16, '<path d="M-4 12L12 -4M4 20L20 4" stroke="#000" stroke-width="2.4"/>'),
  },
];
