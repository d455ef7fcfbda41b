/*
 * Grades pictures with one WebGL 2 program on a shared offscreen surface and copies the result to
 * the caller's 2D canvas. For each paint, tableOf binds the look's colour table where colours
 * change, load binds the picture, then the uniforms are set and a single draw follows. Textures
 * are kept per look and per picture in weak maps. Bindings and unpack flags belong to the shared
 * context and outlast a call, so each step sets again what it relies on.
 */
import { DETAIL_RANGES, EFFECT_RANGES } from '../../grading/gradingKeys.data.ts';
import { changesColors } from '../../grading/normalizeGrading.ts';
import { colorTable, TABLE_SIZE, type Look } from './look.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import type { Picture } from './overlay.ts';
import { FRAGMENT_SHADER, VERTEX_SHADER } from './shader.data.ts';

/**
 * These keys serve both as fields of the grade and as names of uniforms, so both sides have to
 * agree on them.
 */
const AMOUNTS = [...Object.keys(DETAIL_RANGES), ...Object.keys(EFFECT_RANGES)];
/** These take their points from coarser copies of the picture. */
const SPREADING = ['blur', 'bloom'] as const;

interface Source {
  texture: WebGLTexture;
  /** What it holds; a video or canvas is never known to hold the same again. */
  address?: string;
  /**
   * Rows as uploaded, which after shrinking can be fewer than the file has.
   */
  height: number;
}

/**
 * Draws pictures with their grades, all of a page through one context of the graphics card. Null where there is none;
 * `orSlowly` takes what the browser offers in its place.
 */
export function createCardPainter({ orSlowly }: { orSlowly: boolean }) {
  const surface = new OffscreenCanvas(1, 1);
  const gl = surface.getContext('webgl2', { antialias: false });
  if (!gl || (!orSlowly && isStandIn(gl))) return null;
  const program = link(gl);
  if (!program) return null;
  const places = new Map<string, WebGLUniformLocation | null>();
  const at = (name: string) => {
    // Asks `has` because null is a valid answer worth keeping: WebGL gives it for a uniform that
    // the linked program does not use.
    if (!places.has(name)) places.set(name, gl.getUniformLocation(program, name));
    return places.get(name)!;
  };
  // Keyed by the object itself: a look changed in place would keep its old table, so a new grade
  // needs a new object.
  const tables = new WeakMap<Look, WebGLTexture>();
  const sources = new WeakMap<Picture, Source>();
  gl.useProgram(program);
  gl.uniform1i(at('picture'), 0);
  gl.uniform1i(at('colours'), 1);
  gl.uniform1f(at('tableSize'), TABLE_SIZE);

  const tableOf = (look: Look): WebGLTexture => {
    let table = tables.get(look);
    gl.activeTexture(gl.TEXTURE1);
    if (table) {
      gl.bindTexture(gl.TEXTURE_3D, table);
      return table;
    }
    table = gl.createTexture();
    gl.bindTexture(gl.TEXTURE_3D, table);
    // load leaves premultiplying switched on, and WebGL 2 refuses a 3D upload from an array in
    // that state.
    gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, false);
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, false);
    const size = TABLE_SIZE;
    gl.texImage3D(gl.TEXTURE_3D, 0, gl.RGBA16F, size, size, size, 0, gl.RGBA, gl.FLOAT, colorTable(look));
    for (const side of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T, gl.TEXTURE_WRAP_R])
      gl.texParameteri(gl.TEXTURE_3D, side, gl.CLAMP_TO_EDGE);
    for (const filter of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER])
      gl.texParameteri(gl.TEXTURE_3D, filter, gl.LINEAR);
    tables.set(look, table);
    return table;
  };

  const load = (picture: Picture, size: Size, spreads: boolean): Source => {
    // The height is part of it because the upload may have been shrunk to the canvas: the same
    // file painted at 540 rows and then at 1080 is uploaded again.
    const address = picture instanceof HTMLImageElement ? `${picture.currentSrc} ${size.height}` : undefined;
    const known = sources.get(picture);
    gl.activeTexture(gl.TEXTURE0);
    if (known) gl.bindTexture(gl.TEXTURE_2D, known.texture);
    const source = known ?? { texture: gl.createTexture(), height: 0 };
    if (!known) {
      gl.bindTexture(gl.TEXTURE_2D, source.texture);
      for (const side of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T])
        gl.texParameteri(gl.TEXTURE_2D, side, gl.CLAMP_TO_EDGE);
      gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, gl.LINEAR);
    }
    if (address === undefined || source.address !== address) {
      gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, true);
      // A photograph is often many times as large as it is shown; the browser shrinks it best.
      const given = picture instanceof HTMLImageElement ? shrink(picture, size) : picture;
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, given);
      Object.assign(source, { address, height: sizeOf(given).height });
      // An upload replaces the full-size level alone, so the coarser ones are made anew. The other
      // branch makes them for a kept texture, which may have been uploaded when nothing spread.
      if (spreads) gl.generateMipmap(gl.TEXTURE_2D);
    } else if (spreads) gl.generateMipmap(gl.TEXTURE_2D);
    // Set on every call, as one picture can be painted with and without spreading; a mipmap filter
    // on a texture without its coarser levels would read black.
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, spreads ? gl.LINEAR_MIPMAP_LINEAR : gl.LINEAR);
    sources.set(picture, source);
    return source;
  };

  return {
    isLost: () => gl.isContextLost(),
    /** Fills the canvas with the picture. Throws for one that the page may not read. */
    paint(picture: Picture, canvas: HTMLCanvasElement, look: Look, seed: number) {
      const { grade } = look;
      const { width, height } = canvas;
      const hasColours = changesColors(grade);
      if (hasColours) tableOf(look);
      const spreads = SPREADING.some((name) => grade.effects[name] > 0);
      const source = load(picture, canvas, spreads);
      // The surface grows and never shrinks: 640x1080 followed by 1280x720 leaves 1280x1080.
      // Resizing clears it, so this comes before the draw.
      if (surface.width < width) surface.width = width;
      if (surface.height < height) surface.height = height;
      // WebGL counts rows from the bottom, drawImage from the top. With a surface of 1080 rows and
      // a canvas of 720 the viewport starts at 360, which fills the upper 720 rows that are copied
      // below.
      gl.viewport(0, surface.height - height, width, height);
      gl.uniform1i(at('hasColours'), hasColours ? 1 : 0);
      gl.uniform1f(at('aspect'), width / height);
      gl.uniform1f(at('pictureHeight'), source.height);
      gl.uniform1f(at('seed'), seed);
      const palette = (grade.palette ?? []).flatMap(channels);
      gl.uniform1i(at('paletteSize'), palette.length / 3);
      // Two colours make six numbers and a size of 2. An empty list is skipped, since WebGL
      // reports an error for it.
      if (palette.length > 0) gl.uniform3fv(at('palette'), palette);
      const amounts: Record<string, number> = { ...grade.details, ...grade.effects };
      for (const name of AMOUNTS) gl.uniform1f(at(name), amounts[name]!);
      gl.drawArrays(gl.TRIANGLES, 0, 3);
      const context = canvas.getContext('2d')!;
      // Replaces the old pixels, transparent ones included; otherwise the previous picture would
      // show through. The copy has to follow the draw in the same task, as the surface does not
      // ask to preserve its buffer.
      context.globalCompositeOperation = 'copy';
      context.drawImage(surface, 0, 0, width, height, 0, 0, width, height);
    },
    // Frees the card's memory at once; afterwards isLost answers true.
    stop: () => gl.getExtension('WEBGL_lose_context')?.loseContext(),
  };
}

export type CardPainter = NonNullable<ReturnType<typeof createCardPainter>>;

/** Browsers do not count it among the slow ones when they are asked for a fast context. */
function isStandIn(gl: WebGL2RenderingContext): boolean {
  // Where the browser withholds the renderer's name, the context counts as a real card.
  const names = gl.getExtension('WEBGL_debug_renderer_info');
  return (
    names !== null && /swiftshader|llvmpipe|software/i.test(String(gl.getParameter(names.UNMASKED_RENDERER_WEBGL)))
  );
}

/** Pixels of the picture itself; 0 before it has any. */
export function sizeOf(picture: Picture | OffscreenCanvas): Size {
  if (picture instanceof HTMLVideoElement) return { width: picture.videoWidth, height: picture.videoHeight };
  if (picture instanceof HTMLImageElement) return { width: picture.naturalWidth, height: picture.naturalHeight };
  return { width: picture.width, height: picture.height };
}

function shrink(image: HTMLImageElement, { width, height }: Size): HTMLImageElement | OffscreenCanvas {
  // For a canvas 800 wide, an image of 1200 is uploaded whole and one of 1201 is shrunk to the
  // canvas size.
  if (image.naturalWidth <= width * 1.5) return image;
  const small = new OffscreenCanvas(width, height);
  const context = small.getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, width, height);
  return small;
}

/**
 * Expects six hex digits after the sign: '#ff8000' gives 1, about 0.502 and 0.
 */
const channels = (color: string) => [1, 3, 5].map((at) => parseInt(color.slice(at, at + 2), 16) / 255);

function link(gl: WebGL2RenderingContext): WebGLProgram | null {
  const program = gl.createProgram();
  for (const [kind, text] of [
    [gl.VERTEX_SHADER, VERTEX_SHADER],
    [gl.FRAGMENT_SHADER, FRAGMENT_SHADER],
  ] as const) {
    const shader = gl.createShader(kind)!;
    gl.shaderSource(shader, text);
    gl.compileShader(shader);
    // Only logged here; a shader that did not compile makes linking fail, and the null returned
    // below tells the caller.
    if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS)) console.error('[Vantora]', gl.getShaderInfoLog(shader));
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  return gl.getProgramParameter(program, gl.LINK_STATUS) ? program : null;
}
