import { blurPlane, type Plane, planeOf, type Rgb, stepsBetween } from './raster.ts';

/** In pixels of the small picture: hair reaches about so far beyond what a model sees. */
const reach = 6;
/** How unlike colours must be for an edge to follow them. */
const smoothness = 1e-4;

const clamped = (value: number) => Math.min(1, Math.max(0, value));

/**
 * A mask at the size of the picture whose edge follows the picture's own, down to single hairs. `rough` is as large as
 * `small`, the picture in a size that is quick to think in. Near the edge the mask is a linear function of the colours
 * around; what is plainly inside or outside stays so.
 */
export function refineEdge(picture: Rgb, small: Rgb, rough: Plane): Uint8Array {
  const size = { width: small.width, height: small.height };
  const [red, green, blue] = [0, 1, 2].map((channel) => {
    const plane = planeOf(size);
    for (let at = 0; at < plane.data.length; at++) plane.data[at] = small.data[at * 3 + channel]! / 255;
    return plane;
  }) as [Plane, Plane, Plane];
  const mean = (of: Plane) => blurPlane(of, reach).data;
  const meanOfProduct = (a: Plane, b: Plane) => {
    const product = planeOf(size);
    for (let at = 0; at < product.data.length; at++) product.data[at] = a.data[at]! * b.data[at]!;
    return mean(product);
  };
  const [r, g, b, m] = [red, green, blue, rough].map(mean) as [Float32Array, Float32Array, Float32Array, Float32Array];
  const [rr, rg, rb] = [meanOfProduct(red, red), meanOfProduct(red, green), meanOfProduct(red, blue)];
  const [gg, gb, bb] = [meanOfProduct(green, green), meanOfProduct(green, blue), meanOfProduct(blue, blue)];
  const [rm, gm, bm] = [meanOfProduct(red, rough), meanOfProduct(green, rough), meanOfProduct(blue, rough)];

  const [slopeR, slopeG, slopeB, base] = [planeOf(size), planeOf(size), planeOf(size), planeOf(size)];
  for (let at = 0; at < m.length; at++) {
    // The covariance of the colours, a symmetric matrix, and its inverse times that with the mask.
    const a11 = rr[at]! - r[at]! * r[at]! + smoothness;
    const a12 = rg[at]! - r[at]! * g[at]!;
    const a13 = rb[at]! - r[at]! * b[at]!;
    const a22 = gg[at]! - g[at]! * g[at]! + smoothness;
    const a23 = gb[at]! - g[at]! * b[at]!;
    const a33 = bb[at]! - b[at]! * b[at]! + smoothness;
    const [c1, c2, c3] = [rm[at]! - r[at]! * m[at]!, gm[at]! - g[at]! * m[at]!, bm[at]! - b[at]! * m[at]!];
    const [i11, i12, i13] = [a22 * a33 - a23 * a23, a13 * a23 - a12 * a33, a12 * a23 - a13 * a22];
    const [i22, i23, i33] = [a11 * a33 - a13 * a13, a12 * a13 - a11 * a23, a11 * a22 - a12 * a12];
    const scale = 1 / (a11 * i11 + a12 * i12 + a13 * i13);
    slopeR.data[at] = (i11 * c1 + i12 * c2 + i13 * c3) * scale;
    slopeG.data[at] = (i12 * c1 + i22 * c2 + i23 * c3) * scale;
    slopeB.data[at] = (i13 * c1 + i23 * c2 + i33 * c3) * scale;
    base.data[at] = m[at]! - slopeR.data[at]! * r[at]! - slopeG.data[at]! * g[at]! - slopeB.data[at]! * b[at]!;
  }
  const parts = [slopeR, slopeG, slopeB, base].map((plane) => blurPlane(plane, reach).data) as [
    Float32Array,
    Float32Array,
    Float32Array,
    Float32Array,
  ];
  return drawMask(picture, rough, parts, m);
}

/** `around`: the mean of the mask near each pixel, which tells how near an edge is. */
function drawMask(picture: Rgb, rough: Plane, parts: Float32Array[], around: Float32Array): Uint8Array {
  const { width, height, data } = picture;
  const [slopeR, slopeG, slopeB, base] = parts as [Float32Array, Float32Array, Float32Array, Float32Array];
  const alpha = new Uint8Array(width * height);
  const columns = stepsBetween(width, rough.width);
  const rows = stepsBetween(height, rough.height);
  for (let y = 0; y < height; y++) {
    const row = rows[y]!;
    const [above, below] = [row.from * rough.width, row.to * rough.width];
    for (let x = 0; x < width; x++) {
      const { from, share, to } = columns[x]!;
      const near = around[above + from]!;
      if (near < 0.002) continue;
      const at = y * width + x;
      if (near > 0.998) {
        alpha[at] = 255;
        continue;
      }
      const between = (plane: Float32Array) => {
        const top = plane[above + from]! + (plane[above + to]! - plane[above + from]!) * share;
        const bottom = plane[below + from]! + (plane[below + to]! - plane[below + from]!) * share;
        return top + (bottom - top) * row.share;
      };
      const [red, green, blue] = [data[at * 3]! / 255, data[at * 3 + 1]! / 255, data[at * 3 + 2]! / 255];
      const followed = between(slopeR) * red + between(slopeG) * green + between(slopeB) * blue + between(base);
      // A little contrast, so that neither a veil of the background nor holes in the thing are left.
      alpha[at] = Math.round(clamped((followed - 0.08) / 0.84) * 255);
    }
  }
  return alpha;
}
