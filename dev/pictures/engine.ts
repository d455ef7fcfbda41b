/** The app's own engine, whose model is played: a picture is of whatever is unlike the colour of its corners. */
import { serveOperations } from '@vantora/pictures/engine/serveOperations.ts';
import { planeOf, type Rgb } from '@vantora/pictures/engine/raster.ts';

const unlike = 90;

function corner({ data, height, width }: Rgb): number[] {
  const places = [0, width - 1, (height - 1) * width, height * width - 1];
  return [0, 1, 2].map((channel) => places.reduce((sum, at) => sum + data[at * 3 + channel]! / 4, 0));
}

serveOperations(() => async (picture, part) => {
  const background = corner(picture);
  const seen = planeOf(part);
  for (let y = 0; y < part.height; y++)
    for (let x = 0; x < part.width; x++) {
      const at = ((part.top + y) * picture.width + part.left + x) * 3;
      const away = background.reduce((sum, colour, channel) => sum + Math.abs(colour - picture.data[at + channel]!), 0);
      seen.data[y * part.width + x] = away > unlike ? 1 : 0;
    }
  return seen;
});
