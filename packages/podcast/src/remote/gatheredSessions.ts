import type { Folder } from '@vantora/studio-contracts/units.ts';
import { videosFolder } from '@vantora/system/paths/appFolders.ts';
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** What the app makes for the person to find, among their videos. */
export const besideVideos = (name: string): Folder =>
  join(existsSync(videosFolder()) ? videosFolder() : homedir(), 'Vantora', name);

/** The sessions that were gathered from downloads, a folder for each project. */
export const gatheredSessions = (): Folder => besideVideos('Podcast sessions');
