/** Pictures for a library that is played: few are drawn, and many moments share them. */
const palettes = [
  ['#17333d', '#f4a259', '#f7efe0'],
  ['#2f5d4c', '#ffb35c', '#f7efe0'],
  ['#e8562c', '#ffe0b8', '#fff4e2'],
  ['#7d66a8', '#ffe45c', '#ffffff'],
  ['#3fc1cb', '#f4a259', '#ffffff'],
  ['#c9b79c', '#5b4636', '#fffaf0'],
  ['#2b3a55', '#e7b9a0', '#f1efe9'],
] as const;
/**
 * The wide shape stands at indexes 0, 2 and 4, so pieces with even numbers are wide and those with
 * odd numbers are upright or square.
 */
const shapes = [
  { width: 480, height: 270 },
  { width: 360, height: 480 },
  { width: 480, height: 270 },
  { width: 400, height: 400 },
  { width: 480, height: 270 },
  { width: 384, height: 480 },
] as const;

type Draw = (width: number, height: number, accent: string, light: string) => string;

/**
 * The words go into the markup as they are, so they must not contain < or &.
 */
const text = (x: number, y: number, size: number, fill: string, words: string) =>
  `<text x="${x}" y="${y}" font-size="${size}" font-weight="700" font-family="Archivo, Helvetica, sans-serif" fill="${fill}">${words}</text>`;

/**
 * A scene answers bare SVG elements and places them by fractions of width and height, so that it
 * suits each shape. The ground behind them and the svg element around them come from `drawPiece`.
 */
const scenes: Draw[] = [
  (width, height, accent, light) =>
    text(width * 0.1, height * 0.28, width * 0.16, light, '48,210') +
    Array.from({ length: 6 }, (_, bar) => {
      // SVG counts y downwards, so a bar starts at 90% of the height less its own and all six
      // stand on one line. They grow from 12% to 47% of the height.
      const tall = height * (0.12 + bar * 0.07);
      return `<rect x="${width * (0.1 + bar * 0.135)}" y="${height * 0.9 - tall}" width="${width * 0.11}" height="${tall}" fill="${accent}"/>`;
    }).join(''),
  (width, height, accent, light) =>
    `<path d="M${width * 0.15} ${height * 0.8}C${width * 0.5} ${height * 0.8} ${width * 0.3} ${height * 0.35} ${width * 0.82} ${height * 0.25}" fill="none" stroke="${light}" stroke-width="7" stroke-linecap="round" stroke-dasharray="1 16"/>` +
    `<circle cx="${width * 0.15}" cy="${height * 0.8}" r="11" fill="${light}"/><circle cx="${width * 0.82}" cy="${height * 0.25}" r="17" fill="${accent}"/>`,
  (width, height, accent, light) =>
    text(width * 0.2, height * 0.52, width * 0.22, accent, 'slow') +
    text(width * 0.24, height * 0.52 + width * 0.18, width * 0.2, light, 'down'),
  (width, height, accent, light) =>
    `<rect width="${width}" height="${height * 0.62}" fill="${light}" opacity=".28"/><circle cx="${width * 0.7}" cy="${height * 0.36}" r="${width * 0.07}" fill="${accent}"/>` +
    [0.45, 0.58, 0.72]
      .map(
        (top, hill) =>
          `<path d="M0 ${height * top}C${width * 0.3} ${height * (top - 0.16 + hill * 0.05)} ${width * 0.6} ${height * (top + 0.12)} ${width} ${height * (top - 0.06)}V${height}H0Z" fill="#000" opacity="${0.14 + hill * 0.1}"/>`,
      )
      .join(''),
  (width, height, accent, light) =>
    [0.4, 0.34, 0.28, 0.13]
      .map(
        (radius, ring) =>
          `<circle cx="${width / 2}" cy="${height / 2}" r="${Math.min(width, height) * radius}" fill="${ring === 3 ? accent : '#1c1a18'}" stroke="${light}" stroke-opacity=".2"/>`,
      )
      .join(''),
];

/**
 * Palette and scene come back together after 35 pieces. As 35 is odd, the shape has then changed
 * from wide to another or back, so no two of these 48 look the same.
 */
export const pieceCount = 48;

/**
 * The remainder makes a valid index of any whole number from 0 up, which is what the `!` relies
 * on.
 */
export const shapeOf = (piece: number) => shapes[piece % shapes.length]!;

/**
 * The number alone decides the picture. Piece 12 gets shape 0, palette 5 and scene 2: 480 by 270,
 * on #c9b79c, with the two words.
 */
export function drawPiece(piece: number): string {
  const { width, height } = shapeOf(piece);
  const [ground, accent, light] = palettes[piece % palettes.length]!;
  const scene = scenes[piece % scenes.length]!(width, height, accent, light);
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="${ground}"/>${scene}</svg>`;
}
