/*
 * Draws an SVG landscape and turns it into a PNG. The hue, the sun's place and the hills come from
 * a hash of take and prompt, so the same arguments give the same scene.
 */
import { createHash } from 'node:crypto';
import sharp from 'sharp';

/** A landscape in the colours of the words, which stand in it. `take` varies it. */
export async function drawPrompt(prompt: string, [width, height]: [number, number], take: number): Promise<Buffer> {
  const seed = createHash('sha256').update(`${take}${prompt}`).digest();
  const at = (index: number) => seed[index]! / 255;
  const hue = Math.round(at(0) * 360);
  const hill = (index: number, level: number) => {
    // A higher level lies lower and is darker: at height 360, level 0.8 puts the points between
    // 216 and 288.
    const [left, middle, right] = [at(index), at(index + 1), at(index + 2)].map((one) => height * (level - one * 0.2));
    return `<path d="M0 ${left} Q ${width / 2} ${middle} ${width} ${right} V ${height} H 0 Z" fill="hsl(${hue + 30} 30% ${(1 - level) * 90}%)"/>`;
  };
  const size = Math.round(Math.min(width, height) / 14);
  // Breaks at blanks after at most 31 characters, cuts longer words and keeps four lines; a blank
  // prompt gives none.
  const lines = prompt.match(/\S.{0,30}(?=\s|$)|\S{1,31}/g)?.slice(0, 4) ?? [];
  // A raw < or & would make the SVG malformed, so a dot replaces it.
  const words = lines.map(
    (line, index) => `<text x="${size}" y="${size * (1.7 + index * 1.3)}">${line.replace(/[<&]/g, '·')}</text>`,
  );
  return sharp(
    Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
      <linearGradient id="sky" x2="0" y2="1"><stop stop-color="hsl(${hue} 45% 62%)"/><stop offset="1" stop-color="hsl(${hue + 60} 70% 84%)"/></linearGradient>
      <rect width="100%" height="100%" fill="url(#sky)"/>
      <circle cx="${width * (0.2 + at(1) * 0.6)}" cy="${height * 0.45}" r="${height / 10}" fill="#fff6e0"/>
      ${hill(2, 0.8)}${hill(5, 0.95)}
      <g font-family="sans-serif" font-size="${size}" fill="#201e1b">${words.join('')}</g></svg>`),
  )
    .png()
    .toBuffer();
}
