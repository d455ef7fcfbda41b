import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { smallPicturesOf } from '../../media/mediaPicture.ts';
import { useSteadyFile } from '../../media/steadyFile.ts';
import { useChatPlace } from '../reply/ReplyContext.ts';

/**
 * A picture of a video of the project, made by the app: a long chat starts no decoders. When none comes, the file may
 * still be growing: it is asked for once more when that has ended. `version` tells one writing of it from the next.
 */
export function useVideoStill(path: ProjectPath, version = 0, wait = false) {
  const { fileAddress, project } = useChatPlace();
  const [tried, setTried] = useState({ version, failures: 0, gone: false });
  const { failures, gone } = tried.version === version ? tried : { failures: 0, gone: false };
  const address = fileAddress(path);
  const isSteady = useSteadyFile(
    address && `${address}?v=${version}.${failures}`,
    wait || failures === 1,
    failures === 1 || wait,
  );
  const [later, first] = smallPicturesOf(project.id, {
    path,
    kind: 'video',
    modifiedAtMs: version,
    durationSeconds: 1,
  });
  const state = gone ? 'missing' : isSteady ? 'there' : 'making';
  return {
    state: state as 'missing' | 'there' | 'making',
    src: state === 'there' ? [later, `${first}&again`][failures] : undefined,
    onError() {
      setTried({ version, failures: failures + 1, gone });
      desktop.media.check(project.path, path).then((found) => {
        if (found === 'gone') setTried({ version, failures: 2, gone: true });
      }, console.warn);
    },
  };
}
