import type { CaptionDescriptor } from '@vantora/core/captions/captionLayers.ts';
import { refitCaptions, type SaidRecording } from '@vantora/core/captions/layCaptions.ts';
import type { FilmTexts } from '@vantora/core/words/openFilm.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';

export interface CaptionedRecording {
  src: ProjectPath;
  /** Whose words they show; everybody's where it is missing. */
  seats?: readonly number[] | undefined;
  /** Missing where its words, or its look, are no longer known. */
  said: Omit<SaidRecording, 'src'> | undefined;
  look: CaptionDescriptor | undefined;
}

/** `failed`: recordings whose captions stayed as they were. */
export function refitAll({ texts, captioned }: { texts: FilmTexts; captioned: readonly CaptionedRecording[] }) {
  let { html } = texts;
  const files: FilmTexts['files'] = {};
  const failed: ProjectPath[] = [];
  for (const { src, seats, said, look } of captioned) {
    const refit =
      said && look && refitCaptions({ html, files: { ...texts.files, ...files } }, { ...said, src, seats }, look);
    if (refit) {
      html = refit.html;
      Object.assign(files, refit.files);
    } else failed.push(src);
  }
  return { html, files, failed };
}
