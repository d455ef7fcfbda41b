/** What a picture may be called by its colour, and how that is shown. Degrees on the colour wheel: each reaches to `until`. */
export const posterColours = {
  red: { title: 'Red', swatch: '#d2453c', until: 16 },
  orange: { title: 'Orange', swatch: '#e8862f', until: 42 },
  yellow: { title: 'Yellow', swatch: '#e9c73e', until: 68 },
  green: { title: 'Green', swatch: '#3f9a5f', until: 160 },
  teal: { title: 'Teal', swatch: '#2fa5a8', until: 198 },
  blue: { title: 'Blue', swatch: '#3d6fd6', until: 252 },
  purple: { title: 'Purple', swatch: '#8457c9', until: 290 },
  pink: { title: 'Pink', swatch: '#dc6aa4', until: 344 },
  brown: { title: 'Brown', swatch: '#7d573b' },
  white: { title: 'White', swatch: '#f5f3ef' },
  grey: { title: 'Grey', swatch: '#9a9791' },
  black: { title: 'Black', swatch: '#1d1c1b' },
};

export type PosterColour = keyof typeof posterColours;
