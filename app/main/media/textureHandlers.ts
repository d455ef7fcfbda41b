/*
 * Lists the textures with a sample of each, and puts a copy of a chosen one into a project. The
 * full picture comes from a cache in the data folder and is compared by hash with what lies under
 * the texture's names in the project. The first name that holds the same contents is reused, and
 * the first free one before that gets the copy.
 */
import { textureFile, textureSample } from '@vantora/media/makeTexture.ts';
import { textures, texturesVersion, type TextureRecipe } from '@vantora/media/textures.data.ts';
import type { texturesBridge } from '@vantora/studio-contracts/bridge/areas/textures.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { hashFile } from '@vantora/studio-server/files/hashing.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { cloneCopy } from '@vantora/system/files/cloneCopy.ts';
import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { codeOf, unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { join } from 'node:path';
import type { ProjectService } from '../projects/projectService.ts';

const folder = 'assets/textures';
const mostNames = 20;

export interface TextureParts {
  projects: Pick<ProjectService, 'open'>;
  writes: ProjectWrites;
  assertProjectWritable: (project: Folder) => void;
  dataFolder: string;
}

/** Pictures that are laid over a cut-out. A film refers to a copy of its own. */
export function buildTextureHandlers(parts: TextureParts): Handlers<typeof texturesBridge> {
  const { projects, writes, assertProjectWritable, dataFolder } = parts;
  // The version is part of the path, so a new one starts with an empty folder and never meets
  // pictures made for another.
  const cache = join(dataFolder, 'textures', `v${texturesVersion}`);

  async function ensureTexture(project: Folder, texture: TextureRecipe): Promise<ProjectPath> {
    const source = await textureFile(texture, cache);
    const wanted = await hashFile(source);
    // For an id 'paper' the names are paper.jpg, paper-2.jpg and so on up to paper-20.jpg. A name
    // with other contents is passed over, never overwritten, since the film may be using what lies
    // there.
    for (let number = 1; number <= mostNames; number++) {
      const path = `${folder}/${texture.id}${number === 1 ? '' : `-${number}`}.jpg`;
      const file = join(project, path);
      // Undefined stands for a free name. It is a function because the answer is needed both
      // before and after the copy.
      const there = () => unlessMissing(hashFile(file));
      const before = await there();
      if (before === wanted) return path;
      if (before !== undefined) continue;
      await writes.change(project, { label: `Added the ${texture.name} texture` }, [], async () => {
        await mkdirInside(project, folder);
        const copied = await cloneCopy(source, file).then(
          () => true,
          (failure: unknown) => {
            // Somebody may have taken the name since it was looked at. That is no failure: the
            // change then reports no paths, and the loop decides what to do next.
            if (codeOf(failure) !== 'EEXIST') throw failure;
            return false;
          },
        );
        return { result: copied, paths: copied ? [path] : [] };
      });
      // Compared again instead of trusting `copied`: if another call put the same picture there
      // first, its file serves as well, and if something else got there, the next name is tried.
      if ((await there()) === wanted) return path;
    }
    throw new Refusal(`There's no free name for the ${texture.name} texture in ${folder}.`);
  }

  return {
    'textures:list': () =>
      Promise.all(
        textures.map(async (texture) => ({
          id: texture.id,
          name: texture.name,
          picture: await textureSample(texture),
        })),
      ),
    async 'textures:ensure'(_event, { projectId, id }) {
      const project = await projects.open.check(projectId);
      assertProjectWritable(project);
      const texture = textures.find((one) => one.id === id);
      if (!texture) throw new Refusal('This version of Vantora does not have that texture.');
      return { projectPath: await ensureTexture(project, texture) };
    },
  };
}
