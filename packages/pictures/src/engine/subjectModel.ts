import type { Bounds } from '@vantora/studio-contracts/units.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import { type Plane, planeOf, type Rgb } from './raster.ts';
import type { ModelPlace, Runtime, Session } from './sessions.ts';

/** The model sees squares of this side. */
const side = 1024;

/** Finds what a picture, or a part of it, is of: 1 belongs to it, 0 lies behind or around it. */
export type FindSubject = (picture: Rgb, part: Bounds) => Promise<Plane>;

export function createSubjectModel(
  { Tensor }: Pick<Runtime, 'Tensor'>,
  sessions: { get: (model: ModelPlace) => Promise<Session> },
  model: ModelPlace,
): FindSubject {
  return async (picture, part) => {
    const { data: seen } = await (
      await openPicture(picture.data, { raw: { width: picture.width, height: picture.height, channels: 3 } })
    )
      .extract(part)
      .resize(side, side, { fit: 'fill', kernel: 'cubic' })
      .raw()
      .toBuffer({ resolveWithObject: true });
    const plane = side * side;
    const input = new Float32Array(3 * plane);
    for (let at = 0; at < plane; at++)
      for (let channel = 0; channel < 3; channel++) input[channel * plane + at] = (seen[at * 3 + channel]! - 128) / 256;
    const session = await sessions.get(model);
    const [name, output] = [session.inputNames[0]!, session.outputNames[0]!];
    // The others are steps on the way: asked for, they take as long again.
    const found = await session.run({ [name]: new Tensor('float32', input, [1, 3, side, side]) }, [output]);
    return { ...planeOf({ width: side, height: side }), data: found[output]!.data };
  };
}
