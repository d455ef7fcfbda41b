/*
 * Gives the app one shared service for footage, built around a face engine. looksOf is the common
 * path: it samples a file at chosen moments, and both showsPeople and the people store build on
 * its looks.
 */
import { createFaceEngine } from '@vantora/footage/faces/faceEngine.ts';
import { createPeople } from '@vantora/footage/faces/people.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { hashFile } from '@vantora/studio-server/files/hashing.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { builtModule } from '@vantora/system/process/builtModule.ts';
import { stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';

/**
 * Shares of the length: a film of 100 seconds is looked at near 10, 26, 42, 58, 74 and 90 seconds.
 */
const spread = [0.1, 0.26, 0.42, 0.58, 0.74, 0.9];
const close: Seconds[] = [-0.4, -0.2, 0, 0.2, 0.4];

/** What works on footage: who is seen in it, and where its working copies lie. */
export const footageOf = oncePerApp((host: Host) => {
  const faces = createFaceEngine(builtModule(import.meta.url, 'faces.process')!);
  // Ends the engine as a step of quitting the app.
  host.quit.step('work', 'faces', faces.end);

  async function looksOf(file: string, around?: Seconds) {
    // An unknown length counts as 0, so no time passes the filter below and the answer is empty.
    const seconds = (await probe(file)).seconds ?? 0;
    const times = around === undefined ? spread.map((share) => share * seconds) : close.map((by) => around + by);
    const looks = [];
    // Around 0.3 in a film of 10 seconds, -0.1 is dropped, and 0.1, 0.3, 0.5 and 0.7 remain. The
    // looks are made one after another.
    for (const at of times.filter((time) => time >= 0 && time < seconds)) {
      const look = await faces.lookAt(file, at);
      if (look) looks.push({ ...look, at });
    }
    return looks;
  }

  return {
    lookAt: faces.lookAt,
    lookAlong: faces.lookAlong,
    showsPeople: async (file: string) => (await looksOf(file)).some(({ faces: seen }) => seen.length > 0),
    copies: join(host.paths.data, 'footage-copies'),
    people: createPeople({
      folder: join(host.paths.data, 'people'),
      looksOf,
      fileOf: insideProject,
      // The path is resolved by insideProject first, and the size is read from that same resolved
      // file.
      async hashOf(project, path) {
        const file = await insideProject(project, path);
        return hashFile(file, (await stat(file)).size);
      },
    }),
  };
});
