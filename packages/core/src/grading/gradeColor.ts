/**
 * The colour part of a grade, for one colour: light and colour balance, wheels, curves, corrections of single colours,
 * the LUT, and at last the strength of it all. A shader that draws the same must keep to this order and these numbers.
 */
import { sampleCube, mix, type Color, type CubeLut } from './cubeLut.ts';
import { clamp, colorCurveLut, hueCurveLut, sampleTable, sampleTurn } from './curveTables.ts';
import { HUE_CURVE_RANGES, type HueCurveKey } from './gradingKeys.data.ts';
import type { ColorGrading, SecondaryCorrection } from './normalizeGrading.ts';

export type Grader = (color: Color) => Color;

/**
 * Tables and offsets are worked out once here, and the returned function only reads them for each
 * colour. A later change to the curves or wheels of `grade` therefore has no effect on it, while
 * `adjust` and the intensities are read at each call.
 */
export function createGrader(grade: ColorGrading, lut: CubeLut | null = null): Grader {
  const wheels = wheelStage(grade);
  const curves = curveStage(grade);
  const hues = hueStage(grade);
  const secondaries = grade.secondaries.filter(({ enabled }) => enabled);
  return (input) => {
    // Read from the inside out: primary, wheels, curves, hue curves. Each stage measures luma or
    // hue on what the one before left, so another order gives other colours.
    let color = hues(curves(wheels(applyPrimary(input, grade.adjust))));
    for (const secondary of secondaries) color = applySecondary(color, secondary);
    if (lut && grade.lut) {
      const looked = sampleCube(lut, color);
      color = eachChannel(color, (value, channel) => mix(value, looked[channel]!, grade.lut!.intensity));
    }
    // Mixes from the untouched input, so an intensity of 0 gives back the original and not a
    // half-graded colour.
    return eachChannel(input, (value, channel) => mix(value, color[channel]!, grade.intensity));
  };
}

function applyPrimary(input: Color, adjust: ColorGrading['adjust']): Color {
  // Exposure counts in stops: 1 doubles the light, -1 halves it.
  const gain = 2 ** adjust.exposure;
  let color: Color = [input[0] * gain, input[1] * gain, input[2] * gain];

  const luma = lumaOf(color);
  // Shadows count in full at luma 0 and fade out by 0.65; highlights begin at 0.35 and count in
  // full from 1. Between 0.35 and 0.65 both act. The same tone is added to all three channels.
  const tone = adjust.shadows * 0.35 * (1 - step(0, 0.65, luma)) + adjust.highlights * 0.35 * step(0.35, 1, luma);
  const black = clamp(adjust.blacks * 0.18, -0.18, 0.18);
  const white = clamp(1 - adjust.whites * 0.18, 0.82, 1.18);
  // Stretches the span from black to white over 0 to 1. With blacks at 1, 0.5 becomes (0.5 - 0.18)
  // / 0.82, about 0.39; with whites at 1 instead, 0.5 / 0.82, about 0.61.
  color = eachChannel(color, (value) => (value + tone - black) / Math.max(white - black, 0.2));
  color = balance(color, adjust.temperature, adjust.tint);
  color = eachChannel(color, (value) => (value - 0.5) * Math.max(0, 1 + adjust.contrast) + 0.5);

  const r = color[0];
  const g = color[1];
  const b = color[2];
  const balanced = lumaOf(color);
  // Clamped because exposure and contrast can push channels far outside 0 to 1.
  const chroma = clamp(Math.max(r, g, b) - Math.min(r, g, b), 0, 1);
  // Near 1 only where red is above green, green above blue and the colour is not dark; as a
  // product, one factor of 0 switches it off. Vibrance then acts at 55 percent of its strength.
  const skin = step(0.02, 0.18, r - g) * step(0, 0.16, g - b) * step(0.18, 0.82, balanced);
  // Colours that are already strong change less: at chroma 1 only 28 percent of the vibrance is
  // left.
  const vibrance = Math.max(0, 1 + adjust.vibrance * (1 - 0.72 * chroma) * mix(1, 0.55, skin));
  const saturation = Math.max(0, 1 + adjust.saturation);
  // Scales each channel's distance from the luma, which itself stays the same because the luma
  // weights add up to 1.
  return eachChannel(color, (value) => balanced + (value - balanced) * vibrance * saturation);
}

function balance([red, green, blue]: Color, temperature: number, tint: number): Color {
  return [red + temperature * 0.08 + tint * 0.04, green - tint * 0.08, blue - (temperature * 0.08 - tint * 0.04)];
}

/** Adds the wheels' colours without changing how bright it is. */
function wheelStage({ wheels }: ColorGrading): Grader {
  // What each adds to red, green and blue where it counts in full.
  const added = [wheels.shadows, wheels.midtones, wheels.highlights].map(({ hue, amount }) => {
    const pure = colorOfHue(hue);
    const neutral = lumaOf(pure);
    // Taking off the hue's own luma leaves an offset whose luma is zero. Pure red at amount 1 adds
    // about 0.197 to red and takes about 0.053 from green and blue.
    return eachChannel(pure, (value) => (value - neutral) * amount * 0.25);
  });
  if (Object.values(wheels).every(({ amount }) => amount === 0)) return (color) => color;
  const [dark, middle, light] = added as [Color, Color, Color];
  return (color) => {
    const luma = lumaOf(color);
    const [shadows, highlights] = [1 - step(0, 0.5, luma), step(0.5, 1, luma)];
    // The three weights add up to 1: at luma 0.25 shadows and midtones have 0.5 each, highlights
    // 0.
    const midtones = 1 - shadows - highlights;
    return eachChannel(
      color,
      (value, channel) => value + dark[channel]! * shadows + middle[channel]! * midtones + light[channel]! * highlights,
    );
  };
}

function curveStage({ curves }: ColorGrading): Grader {
  // The order matters: indexes 0 to 2 match the channels, and the master curve at 3 is applied
  // before the channel's own.
  const tables = [curves.red, curves.green, curves.blue, curves.master].map((points) =>
    points.length > 0 ? colorCurveLut(points) : null,
  );
  if (tables.every((table) => table === null)) return (color) => color;
  // sampleTable clamps its place, so a value outside 0 to 1 is held to that range where there is a
  // curve and passes unchanged where there is none.
  const through = (table: Float32Array | null | undefined, value: number) =>
    table ? sampleTable(table, value) : value;
  return (color) => eachChannel(color, (value, channel) => through(tables[channel], through(tables[3], value)));
}

function hueStage({ hueCurves }: ColorGrading): Grader {
  const tableOf = (key: HueCurveKey) => {
    const { min, max } = HUE_CURVE_RANGES[key];
    return hueCurves[key].length > 0 ? hueCurveLut(hueCurves[key], min, max) : null;
  };
  const [turns, saturations, lumas] = [tableOf('hueVsHue'), tableOf('hueVsSaturation'), tableOf('hueVsLuma')];
  if (!turns && !saturations && !lumas) return (color) => color;
  // 0 means no change in all three corrections, so a missing curve needs no case of its own.
  const at = (table: Float32Array | null, hue: number) => (table ? sampleTurn(table, hue) : 0);
  return (color) => {
    const { hue, saturation } = hueAndSaturation(color);
    return correct(color, {
      hueShift: at(turns, hue),
      saturation: at(saturations, hue),
      luma: at(lumas, hue) * saturation, // greys have no hue to be picked by
    });
  };
}

function applySecondary(color: Color, { key, correction }: SecondaryCorrection): Color {
  const { hue, saturation } = hueAndSaturation(color);
  const luma = lumaOf(color);
  // The shorter way round the circle: hue 350 and center 10 give 880 % 360 = 160, minus 180 is
  // -20, so a distance of 20.
  const distance = Math.abs(((hue - key.hue.center + 540) % 360) - 180);
  // A product, so a colour must lie within the hue, saturation and luma limits at once; being
  // fully outside one of them is enough for weight 0.
  const weight =
    fadeOut(distance - key.hue.range, key.hue.softness) *
    fadeOut(key.saturation.min - saturation, key.saturation.softness) *
    fadeOut(saturation - key.saturation.max, key.saturation.softness) *
    fadeOut(key.luma.min - luma, key.luma.softness) *
    fadeOut(luma - key.luma.max, key.luma.softness);
  if (weight === 0) return color;
  const corrected = balance(correct(color, correction), correction.temperature, correction.tint);
  return eachChannel(color, (value, channel) => mix(value, corrected[channel]!, weight));
}

/** 1 inside, 0 from `softness` outside on. */
function fadeOut(outside: number, softness: number): number {
  if (outside <= 0) return 1;
  // Without softness the edge is hard; `step` would divide by zero here.
  return softness === 0 ? 0 : 1 - step(0, softness, outside);
}

function correct(color: Color, change: { hueShift: number; saturation: number; luma: number }): Color {
  const luma = lumaOf(color);
  const turned = change.hueShift === 0 ? color : turnHue(color, change.hueShift);
  // Turning the hue changes the luma, as green weighs more than blue. The difference is put back
  // before saturation is scaled around the original luma, so only `change.luma` alters the
  // brightness.
  const drift = luma - lumaOf(turned);
  const scale = Math.max(0, 1 + change.saturation);
  return eachChannel(turned, (value) => luma + (value + drift - luma) * scale + change.luma * 0.5);
}

function turnHue(color: Color, degrees: number): Color {
  const least = Math.min(...color);
  const chroma = Math.max(...color) - least;
  // Keeps the smallest and the largest channel and rebuilds the colour between them at the new
  // hue.
  const pure = colorOfHue(hueAndSaturation(color).hue + degrees);
  return eachChannel(pure, (value) => least + value * chroma);
}

/** By which hue curves and corrections of single colours tell colours apart. */
export function hueAndSaturation(color: Color): { hue: number; saturation: number } {
  const [red, green, blue] = color;
  const most = Math.max(...color);
  const chroma = most - Math.min(...color);
  // A grey has no hue; 0 stands in for it, and the divisions by chroma below are avoided.
  if (chroma <= 0) return { hue: 0, saturation: 0 };
  const sixth =
    most === red ? (green - blue) / chroma : most === green ? (blue - red) / chroma + 2 : (red - green) / chroma + 4;
  // One sixth is 60 degrees, and reds leaning to blue come out negative: (1, 0, 0.5) gives -0.5,
  // so -30 + 360 = 330. Channels can be below zero by now, hence the test on `most`.
  return { hue: (sixth * 60 + 360) % 360, saturation: most <= 0 ? 0 : clamp(chroma / most, 0, 1) };
}

function colorOfHue(degrees: number): Color {
  return [0, 4, 2].map((shift) => {
    // The second remainder makes negative degrees work, which turnHue can pass. At 120 the
    // channels sit at 2, 0 and 4, which gives 0, 1, 0: pure green.
    const sixth = (((degrees / 60 + shift) % 6) + 6) % 6;
    return clamp(Math.abs(sixth - 3) - 1, 0, 1);
  }) as Color;
}

export function lumaOf(color: Color): number {
  // The Rec. 709 weights. They add up to 1, so the luma of a grey is its own value.
  return 0.2126 * color[0] + 0.7152 * color[1] + 0.0722 * color[2];
}

function eachChannel(color: Color, change: (value: number, channel: number) => number): Color {
  return [change(color[0], 0), change(color[1], 1), change(color[2], 2)];
}

/** From 0 at `from` to 1 at `to`, with soft ends. */
function step(from: number, to: number, value: number): number {
  // `from` and `to` must differ. A quarter of the way gives 0.0625 * 2.5, about 0.16, and halfway
  // gives 0.5.
  const part = clamp((value - from) / (to - from), 0, 1);
  return part * part * (3 - 2 * part);
}
