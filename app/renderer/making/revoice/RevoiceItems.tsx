/*
 * Adds two entries to a video's menu that open the re-voicing dialog by putting an ask into its
 * store. The ask carries all that the dialog needs, as the menu is gone by then. While this
 * recording is being re-voiced, a disabled entry stands in their place.
 */
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useFlag } from '../../frame/flags.ts';
import { opensOneProject } from '../../frame/project/linkedProject.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useFileAddress } from '../../studio/frameToken.ts';
import { revoiceKey, useRevoice, type RevoiceAsk } from './revoiceVideo.ts';

/** In a video's menu: other voices for it. */
export function RevoiceItems({ path: recording }: { path: ProjectPath }) {
  const { id, path: project } = useFilm();
  const isOn = useFlag('desktop-voice-mirror');
  // The key joins project and recording, so work on another video leaves these entries usable.
  const isRunning = useRevoice(({ running }) => running.includes(revoiceKey(project, recording)));
  const address = useFileAddress(id)(recording);
  // Stands after the hooks, which React needs called in the same order on each render.
  if (!isOn || opensOneProject()) return null;
  // Called without an argument, `speakers` is missing and the whole video is meant; `{ speakers:
  // null }` has the dialog ask who first.
  const open = (more?: Pick<RevoiceAsk, 'speakers'>) =>
    // The menu gives the focus back first; the dialog takes it then.
    requestAnimationFrame(() => useRevoice.setState({ ask: { project, recording, address, ...more } }));
  return (
    <>
      <MenuSeparator />
      {isRunning ? (
        <MenuItem disabled>Re-voicing…</MenuItem>
      ) : (
        <>
          <MenuItem
            title="Speak it again in one of your instant voice clones. Other sounds stay; words over music cannot be changed"
            onClick={() => open()}
          >
            Re-voice…
          </MenuItem>
          <MenuItem title="Change one person's voice and keep everyone else's" onClick={() => open({ speakers: null })}>
            Re-voice a speaker…
          </MenuItem>
        </>
      )}
    </>
  );
}
