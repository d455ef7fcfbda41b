import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { smallPicturesOf } from '../../media/mediaPicture.ts';
import { useSteadyFile } from '../../media/steadyFile.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';

/**
 * A picture of a video of the project, made by the app: a long chat starts no decoders. When none comes, the file may
 * still be growing: it is asked for once more when that has ended. `version` tells one writing of it from the next.
 */
export function useVideoStill(path: ProjectPath, version = 0, wait = false) {
  const { fileAddress, project } = useChatPlace();
  const [tried, setTried] = useState({ version, failures: 0, gone: false });
  const { failures, gone } = tried.version === version ? tried : { failures: 0, gone: false };
  const address = fileAddress(path);
  const attempt = address && `${address}?v=${version}.${failures}`;
  const waits = wait || failures === 1;
  const isSteady = useSteadyFile(attempt, waits, waits);
  const video = { path, kind: 'video', modifiedAtMs: version, durationSeconds: 1 } as const;
  const [later, first] = smallPicturesOf(project.id, video, 480);
  const state = gone ? 'missing' : isSteady ? 'there' : 'making';
  return {
    state: state as 'missing' | 'there' | 'making',
    src: state === 'there' ? [later, `${first}&again`][failures] : undefined,
    /** Where the file itself is read, once it is whole. */
    address: state === 'there' ? attempt : undefined,
    onError() {
      setTried({ version, failures: failures + 1, gone });
      desktop.media.check(project.path, path).then((found) => {
        if (found === 'gone') setTried({ version, failures: 2, gone: true });
      }, console.warn);
    },
  };
}
