/** Counts of a frame's pixels by light and colour. A pixel counts as much as it is opaque. */
export interface ScopeAnalysis {
  width: number;
  histogram: Uint32Array;
  /** For each column 256 counts, the lightest first. */
  waveform: Uint32Array;
  /** The same of red, then green, then blue. */
  parade: Uint32Array;
  /** 256 rows of 256: red against green from top to bottom, blue against yellow from right to left. */
  vectorscope: Uint32Array;
}

/**
 * Brings 0 to 1 onto the cells 0 to 255 and holds what lies outside at the ends; 0.5 becomes 128.
 */
const bin = (value: number) => Math.min(255, Math.max(0, Math.round(value * 255)));

/**
 * Fills all four counts in one pass, so that changing the mode needs no other form of analysis.
 * `pixels` must hold four bytes for each of width × height pixels.
 */
export function analyseScopes(pixels: Uint8ClampedArray, width: number, height: number): ScopeAnalysis {
  const histogram = new Uint32Array(256);
  const waveform = new Uint32Array(width * 256);
  const parade = new Uint32Array(width * 256 * 3);
  const vectorscope = new Uint32Array(256 * 256);
  for (let y = 0; y < height; y += 1) {
    for (let x = 0; x < width; x += 1) {
      const at = (y * width + x) * 4;
      const weight = pixels[at + 3]!;
      if (weight === 0) continue;
      const [red, green, blue] = [pixels[at]! / 255, pixels[at + 1]! / 255, pixels[at + 2]! / 255];
      const luma = 0.2126 * red + 0.7152 * green + 0.0722 * blue;
      // The last cell of this column. Subtracting a level from it puts the lightest first: x = 1
      // and level 128 give 511 − 128 = 383.
      const column = x * 256 + 255;
      histogram[bin(luma)]! += weight;
      waveform[column - bin(luma)]! += weight;
      parade[column - pixels[at]!]! += weight;
      // Each colour has a plane of width × 256 cells; green starts after one, blue after two.
      parade[width * 256 + column - pixels[at + 1]!]! += weight;
      parade[width * 512 + column - pixels[at + 2]!]! += weight;
      // The divisors are twice the greatest distance from luma, 2 × (1 − 0.2126) for red and 2 ×
      // (1 − 0.0722) for blue, so the results span −0.5 to 0.5 and adding 0.5 fits them to the
      // cells. The row is turned round because row 0 is at the top.
      vectorscope[(255 - bin((red - luma) / 1.5748 + 0.5)) * 256 + bin((blue - luma) / 1.8556 + 0.5)]! += weight;
    }
  }
  return { width, histogram, waveform, parade, vectorscope };
}

export type ScopeMode = 'histogram' | 'waveform' | 'parade' | 'vectorscope';

const WHITE = 'rgb(236 234 228)';
const CHANNELS = ['rgb(238 96 76)', 'rgb(104 190 112)', 'rgb(96 146 240)'];

/** Draws one scope over a whole canvas; it is dark in both chromes. */
export function drawScope(canvas: HTMLCanvasElement, mode: ScopeMode, scopes: ScopeAnalysis): void {
  const context = canvas.getContext('2d');
  if (!context) return;
  const { width, height } = canvas;
  // The drawing below leaves the context partly transparent, and a ground painted that way would
  // let the last scope show through.
  context.globalAlpha = 1;
  context.fillStyle = '#1c1b18';
  context.fillRect(0, 0, width, height);
  if (mode === 'histogram') {
    // Full black and full white are left out of the measure, so a large black border does not
    // flatten the rest; their own bars are cut at full height. The 1 prevents a division by zero.
    const tallest = Math.max(...scopes.histogram.subarray(1, 255), 1);
    context.fillStyle = WHITE;
    scopes.histogram.forEach((count, at) => {
      const tall = Math.min(1, count / tallest) * height * 0.95;
      context.fillRect((at / 256) * width, height - tall, Math.max(1, width / 256), tall);
    });
  } else if (mode === 'vectorscope') drawVectors(context, scopes.vectorscope);
  else if (mode === 'waveform') drawColumns(context, scopes.waveform, scopes.width, 0, width, WHITE);
  else
    CHANNELS.forEach((color, at) => {
      // A view into the same memory, not a copy: each colour's plane is drawn in its own third of
      // the canvas.
      const plane = scopes.parade.subarray(scopes.width * 256 * at, scopes.width * 256 * (at + 1));
      drawColumns(context, plane, scopes.width, (width / 3) * at, width / 3, color);
    });
}

function drawColumns(
  context: CanvasRenderingContext2D,
  counts: Uint32Array,
  columns: number,
  left: number,
  width: number,
  color: string,
) {
  const { height } = context.canvas;
  const [wide, tall] = [Math.max(1, width / columns), Math.max(1, height / 256)];
  context.fillStyle = color;
  counts.forEach((count, at) => {
    if (count === 0) return;
    // One count is faintly visible already, and full strength comes at 1,275, which is five opaque
    // pixels.
    context.globalAlpha = Math.min(1, 0.15 + count / 1_500);
    context.fillRect(left + (Math.floor(at / 256) / columns) * width, ((at % 256) / 256) * height, wide, tall);
  });
}

function drawVectors(context: CanvasRenderingContext2D, counts: Uint32Array) {
  const { width, height } = context.canvas;
  const [x, y, side] = [width / 2, height / 2, Math.min(width, height)];
  const skin = (123 * Math.PI) / 180;
  const stroke = (color: string, draw: () => void) => {
    context.strokeStyle = color;
    context.beginPath();
    draw();
    context.stroke();
  };
  // Each `moveTo` starts a line of its own; without it the circle would be joined to the cross.
  stroke('rgb(255 255 255 / 0.2)', () => {
    context.arc(x, y, side * 0.42, 0, 2 * Math.PI);
    context.moveTo(x, 0);
    context.lineTo(x, height);
    context.moveTo(0, y);
    context.lineTo(width, y);
  });
  stroke('rgb(240 180 90 / 0.5)', () => {
    context.moveTo(x, y);
    // The height is subtracted because a canvas counts downwards, while the angle turns upwards.
    context.lineTo(x + Math.cos(skin) * side * 0.45, y - Math.sin(skin) * side * 0.45);
  });
  // Logarithms keep rare colours visible beside common ones: with a peak of 25,500, a count of 255
  // still gets about 0.61 opacity instead of 0.16. Starting from 1 keeps the divisor above zero.
  const most = Math.log1p(counts.reduce((one, other) => Math.max(one, other), 1));
  context.fillStyle = 'rgb(120 220 150)';
  counts.forEach((count, at) => {
    if (count === 0) return;
    context.globalAlpha = 0.15 + 0.85 * (Math.log1p(count) / most);
    context.fillRect(
      ((at % 256) / 255) * width,
      (Math.floor(at / 256) / 255) * height,
      Math.max(1, width / 256),
      Math.max(1, height / 256),
    );
  });
}
