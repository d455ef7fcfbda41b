/** A cube as it is seen, to show how something is turned in space. */

type Vector = readonly [x: number, y: number, z: number];

export interface CubeFace {
  id: string;
  /** For a polygon. */
  points: string;
  /** From 0.3 to 1, by the light on it. */
  shade: number;
  depth: number;
}

interface View {
  centerX: number;
  centerY: number;
  radius: number;
  /** How many radii away the eye is. */
  perspective?: number;
}

const LIGHT: Vector = [-0.37, 0.56, 0.74];
const SIDES: Readonly<Record<string, { normal: Vector; corners: readonly Vector[] }>> = {
  front: {
    normal: [0, 0, 1],
    corners: [
      [-1, 1, 1],
      [1, 1, 1],
      [1, -1, 1],
      [-1, -1, 1],
    ],
  },
  back: {
    normal: [0, 0, -1],
    corners: [
      [1, 1, -1],
      [-1, 1, -1],
      [-1, -1, -1],
      [1, -1, -1],
    ],
  },
  right: {
    normal: [1, 0, 0],
    corners: [
      [1, 1, 1],
      [1, 1, -1],
      [1, -1, -1],
      [1, -1, 1],
    ],
  },
  left: {
    normal: [-1, 0, 0],
    corners: [
      [-1, 1, -1],
      [-1, 1, 1],
      [-1, -1, 1],
      [-1, -1, -1],
    ],
  },
  top: {
    normal: [0, 1, 0],
    corners: [
      [-1, 1, -1],
      [1, 1, -1],
      [1, 1, 1],
      [-1, 1, 1],
    ],
  },
  bottom: {
    normal: [0, -1, 0],
    corners: [
      [-1, -1, 1],
      [1, -1, 1],
      [1, -1, -1],
      [-1, -1, -1],
    ],
  },
};

/** The faces that can be seen, the farthest first. Angles are degrees, as in a style sheet. */
export function cubeFaces(
  angles: Record<'x' | 'y' | 'z', number>,
  { centerX, centerY, radius, perspective = 4 }: View,
): CubeFace[] {
  const turn = turnedBy(angles);
  return Object.entries(SIDES)
    .flatMap(([id, side]) => {
      const normal = turn(side.normal);
      if (normal[2] <= 0.000001) return [];
      const corners = side.corners.map(turn);
      const points = corners.map(([x, y, z]) => {
        const scale = (radius * perspective) / (perspective - z);
        return `${(centerX + x * scale).toFixed(2)},${(centerY - y * scale).toFixed(2)}`;
      });
      const light = normal[0] * LIGHT[0] + normal[1] * LIGHT[1] + normal[2] * LIGHT[2];
      const depth = corners.reduce((sum, [, , z]) => sum + z, 0) / corners.length;
      return [{ id, points: points.join(' '), shade: 0.3 + 0.7 * Math.max(0, light), depth }];
    })
    .toSorted((one, other) => one.depth - other.depth);
}

/** On screen y grows downwards, so the turns about x and z go the other way here. */
function turnedBy(angles: Record<'x' | 'y' | 'z', number>) {
  const [a, b, c] = [-angles.x, angles.y, -angles.z].map((angle) => (angle * Math.PI) / 180) as [
    number,
    number,
    number,
  ];
  return ([x, y, z]: Vector): Vector => {
    const [x1, y1] = [x * Math.cos(c) - y * Math.sin(c), x * Math.sin(c) + y * Math.cos(c)];
    const [x2, z2] = [x1 * Math.cos(b) + z * Math.sin(b), -x1 * Math.sin(b) + z * Math.cos(b)];
    return [x2, y1 * Math.cos(a) - z2 * Math.sin(a), y1 * Math.sin(a) + z2 * Math.cos(a)];
  };
}
