import { replaceWhole } from '@vantora/system/files/writeWhole.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import { access } from 'node:fs/promises';
import { join } from 'node:path';
import type { TextureRecipe } from './textures.data.ts';

const side = 1024;

/** `shown`: how much of the texture's side is drawn. */
async function draw({ filter, drawing = '' }: TextureRecipe, shown = side) {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${shown}" height="${shown}"><filter id="f" x="0" y="0" width="100%" height="100%">${filter}</filter><rect width="${shown}" height="${shown}" fill="#fff" filter="url(#f)"/>${drawing}</svg>`;
  return (await openPicture(Buffer.from(svg))).flatten({ background: '#fff' });
}

/** A corner of it, as an address that a page can show. */
export async function textureSample(texture: TextureRecipe): Promise<string> {
  const picture = await (await draw(texture, 128)).jpeg({ quality: 80 }).toBuffer();
  return `data:image/jpeg;base64,${picture.toString('base64')}`;
}

/** The texture's file below `folder`, drawn when it is wanted for the first time. */
export async function textureFile(texture: TextureRecipe, folder: string): Promise<string> {
  const file = join(folder, `${texture.id}.jpg`);
  const isMade = await access(file).then(
    () => true,
    () => false,
  );
  if (isMade) return file;
  const drawn = await draw(texture);
  await replaceWhole(file, (temporary) => drawn.jpeg({ quality: 88 }).toFile(temporary));
  return file;
}
