/**
 * Draws one picture with its grade. The colours come from a table that `core/grading` has worked out; what depends on the
 * place in the picture is done here. Lengths are parts of the picture's height, so that a small preview, a still and a
 * film look alike. Keep in step with the keys in `grading/gradingKeys.data.ts`.
 */
export const VERTEX_SHADER = `#version 300 es
out vec2 place;
void main() {
  place = vec2(gl_VertexID == 1 ? 2.0 : 0.0, gl_VertexID == 2 ? 2.0 : 0.0);
  gl_Position = vec4(place * 2.0 - 1.0, 0.0, 1.0);
  place.y = 1.0 - place.y;
}`;

/**
 * The order of steps matters. Pixelate moves the place that is read; blur, colour shift and bloom
 * work on the ungraded picture; then the table grades it, and halftone to grain work on the
 * result. Opacity is divided out before the grade and multiplied back at the end, as the table
 * expects plain colours. `graded` aims at the middles of entries: with a `tableSize` of 33, 0
 * reads at 0.5/33 and 1 at 32.5/33, so neither end is blended past the table. In `soft`, a full
 * blur has radius 0.04; at a height of 1080 that is 43.2 pixels, so level log2(14.4), about 3.8.
 */
export const FRAGMENT_SHADER = `#version 300 es
precision highp float;
precision highp sampler3D;
in vec2 place;
out vec4 drawn;
uniform sampler2D picture;
uniform sampler3D colours;
uniform float tableSize;
uniform bool hasColours;
/** Width by height. */
uniform float aspect;
/** The picture's height, in its own pixels. */
uniform float pictureHeight;
uniform float seed;
uniform vec3 palette[6];
uniform int paletteSize;
uniform float vignette, vignetteMidpoint, vignetteRoundness, vignetteFeather, grain, grainSize;
uniform float bloom, blur, chromaticAberration, dither, halftone, pixelate, posterize, scanlines;

const vec3 LUMA = vec3(0.2126, 0.7152, 0.0722);

float random(vec3 at) {
  at = fract(at * vec3(0.1031, 0.1030, 0.0973));
  at += dot(at, at.yzx + 33.33);
  return fract((at.x + at.y) * at.z);
}

/** Around a place, on a spiral; the farther apart its points are, the coarser the picture they are taken from. */
vec4 soft(vec2 at, float radius) {
  vec4 sum = vec4(0.0);
  float level = max(0.0, log2(radius * pictureHeight / 3.0));
  for (int i = 0; i < 24; i++) {
    float turn = float(i) * 2.39996;
    float far = sqrt((float(i) + 0.5) / 24.0) * radius;
    sum += textureLod(picture, at + vec2(cos(turn) / aspect, sin(turn)) * far, level);
  }
  return sum / 24.0;
}

/** Where places jump from cell to cell, the card would by itself take the edge from a coarse copy, and draw a grid. */
vec4 sharp(vec2 at) {
  return textureGrad(picture, at, dFdx(place), dFdy(place));
}

vec4 pictureAt(vec2 at) {
  return blur > 0.0001 ? soft(at, blur * 0.04) : sharp(at);
}

vec3 graded(vec3 colour) {
  if (!hasColours) return colour;
  return texture(colours, (clamp(colour, 0.0, 1.0) * (tableSize - 1.0) + 0.5) / tableSize).rgb;
}

/** Eight by eight thresholds, from -0.5 to 0.5, spread so that none is near its like. */
float threshold(vec2 at) {
  ivec2 cell = ivec2(mod(at, 8.0));
  int value = 0;
  for (int bit = 0; bit < 3; bit++) {
    int x = (cell.x >> bit) & 1, y = (cell.y >> bit) & 1;
    value = value * 4 + ((x ^ y) << 1 | y);
  }
  return (float(value) + 0.5) / 64.0 - 0.5;
}

/** Its colours stand for the tones of the picture, from dark to light. */
vec3 fromPalette(float tone) {
  return palette[int(clamp(round(tone * float(paletteSize - 1)), 0.0, float(paletteSize - 1)))];
}

void main() {
  vec2 at = place;
  vec2 unit = vec2(1.0 / aspect, 1.0);
  if (pixelate > 0.0001) {
    vec2 cell = unit * mix(0.004, 0.06, pixelate);
    at = (floor(at / cell) + 0.5) * cell;
  }
  vec4 source = pictureAt(at);
  if (chromaticAberration > 0.0001) {
    vec2 apart = (at - 0.5) * chromaticAberration * 0.03;
    source.r = pictureAt(at + apart).r;
    source.b = pictureAt(at - apart).b;
  }
  // Textures hold colours times their opacity.
  vec3 colour = source.a > 0.0 ? source.rgb / source.a : vec3(0.0);
  if (bloom > 0.0001) {
    vec3 around = soft(at, 0.07).rgb;
    vec3 light = around * smoothstep(0.35, 0.9, dot(around, LUMA)) * bloom;
    colour = 1.0 - (1.0 - clamp(colour, 0.0, 1.0)) * (1.0 - light);
  }
  colour = clamp(graded(colour), 0.0, 1.0);

  if (halftone > 0.0001) {
    float size = mix(0.006, 0.02, halftone);
    mat2 turn = mat2(0.866, 0.5, -0.5, 0.866);
    vec2 grid = turn * (place / unit) / size;
    vec2 middle = (floor(grid) + 0.5) * size * turn * unit;
    vec4 there = sharp(middle);
    float ink = 1.0 - dot(graded(there.rgb / max(there.a, 0.001)), LUMA);
    float dot_ = 1.0 - smoothstep(-0.08, 0.08, length(fract(grid) - 0.5) - sqrt(clamp(ink, 0.0, 1.0)) * 0.72);
    vec3 paper = paletteSize > 0 ? palette[paletteSize - 1] : vec3(1.0);
    vec3 inked = paletteSize > 0 ? palette[0] : colour * 0.35;
    colour = mix(colour, mix(paper, inked, dot_), smoothstep(0.0, 0.4, halftone));
  }
  if (posterize > 0.0001 || dither > 0.0001) {
    float steps = posterize > 0.0001 ? round(mix(12.0, 2.0, posterize)) : 4.0;
    // Cells of two pixels at a height of 1080, whatever size is drawn.
    float noise = threshold(floor(place / unit * 540.0)) * dither;
    vec3 few = paletteSize > 0
      ? fromPalette(dot(colour, LUMA) + noise / float(paletteSize - 1))
      : round(colour * steps + noise) / steps;
    colour = mix(colour, clamp(few, 0.0, 1.0), posterize > 0.0001 ? 1.0 : dither);
  }
  if (scanlines > 0.0001) {
    colour *= 1.0 - scanlines * 0.55 * (0.5 + 0.5 * cos(place.y * 6.28318 * 270.0));
  }
  if (vignette > 0.0001) {
    vec2 from = abs(place - 0.5) * 2.0;
    vec2 even = from * vec2(mix(1.0, aspect, max(0.0, vignetteRoundness)), 1.0);
    float power = mix(2.0, 6.0, max(0.0, -vignetteRoundness));
    float far = pow(pow(even.x, power) + pow(even.y, power), 1.0 / power) / 1.4142;
    float begins = vignetteMidpoint * 0.9;
    colour *= 1.0 - vignette * smoothstep(begins, begins + max(0.02, vignetteFeather), far);
  }
  if (grain > 0.0001) {
    vec2 speck = floor(place / unit * mix(1080.0, 270.0, grainSize));
    float noise = random(vec3(speck, seed)) + random(vec3(speck + 71.0, seed)) - 1.0;
    float light = dot(colour, LUMA);
    colour += noise * grain * 0.35 * (1.0 - 0.6 * abs(light * 2.0 - 1.0));
  }
  drawn = vec4(clamp(colour, 0.0, 1.0), 1.0) * source.a;
}`;
