import type { Folder, Seconds } from '../../units.ts';
import { call } from '../entry.ts';

export const requestsBridge = {
  /** Keeps a picture of the film with the request of that number. */
  'requests:captureFrame': call<(project: Folder, request: number, side: 'before' | 'after') => boolean>({ tab: true }),
  /** Takes what is missing of one change's pictures, its strip too; they come with the job. False: none can be had. */
  'requests:showChange': call<(jobId: string, key: string) => boolean>({ tab: true }),
  'requests:editMoment': call<(project: Folder, request: number, start: Seconds, end: Seconds) => void>({ tab: true }),
};
