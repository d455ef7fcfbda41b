import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { turnToChat } from '../../composer/projectChat.ts';
import { offerRemoval } from '../../pictures/background/removeBackground.ts';
import { useCanRemoveBackground } from '../../pictures/models/pictureTools.ts';
import { openPictureEditor } from '../../pictures/pictureEdit.ts';
import { fileOf, keyOf } from '../../studio/clipKey.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { pathOfFile } from '../../studio/frameToken.ts';
import { useSideColumn } from '../../studio/layout/sideColumn.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useSpokenFiles } from '../../studio/words/spokenFiles.ts';

// What other parts of the screen do for a clip: asked for on its strip, or in its menu where the strip is too short.

const choose = (clip: TimelineElement) => useStudio.getState().select([keyOf(clip)]);

export function askAbout(clip: TimelineElement): void {
  choose(clip);
  turnToChat();
}

/** Undefined: nobody is known to speak in it. */
export function useOpenScript({ src, start, tag }: TimelineElement): (() => void) | undefined {
  const { player } = useFilm();
  const path = src && (tag === 'video' || tag === 'audio') ? pathOfFile(src) : undefined;
  const speaks = useSpokenFiles(({ files }) => path !== undefined && files.has(path));
  if (!speaks) return undefined;
  return () => {
    player.seek(start);
    useSideColumn.setState({ open: 'script' });
  };
}

/** Undefined: it is no picture of a file, or nothing here can do it. */
export function useRemoveBackground(clip: TimelineElement): (() => void) | undefined {
  const film = useFilm();
  const { selector, src, tag, vnaId } = clip;
  const kind = tag === 'video' ? 'video' : tag === 'img' ? 'image' : undefined;
  const canRemove = useCanRemoveBackground(kind);
  const path = src && pathOfFile(src);
  if (!canRemove || !path || !vnaId) return undefined;
  const target = { vnaId, ...(selector && { selector }), file: fileOf(clip) };
  return () => {
    choose(clip);
    if (kind === 'video') void offerRemoval({ project: film.path, file: path, target });
    else openPictureEditor({ verb: 'removeBackground', project: film, assetPath: path, target });
  };
}
