/*
 * Lets a grade use a `.cube` table from the film or one the user picks, and sets how strongly it
 * applies. The project's file list fills the select, and the saved address is turned into a
 * project path to find its entry there. `choose` sorts the answer into three ways: remove the
 * table, point to a listed file, or hand a new file to `look.addLut`. Strength goes through `show`
 * while dragging and is committed afterwards.
 */
import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { projectAddress, type ProjectAnswer } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { useEffect, useState } from 'react';
import { fileOf } from '../../studio/clipKey.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { addressFrom, pathFrom } from '../../studio/saves/filmFiles.ts';
import { useChosen } from '../chosen.ts';
import { FlatSelect } from '../rows/FlatSelect.tsx';
import { FlatSlider } from '../rows/FlatSlider.tsx';
import { useShownPage } from '../variables/useVariables.ts';
import type { Grade } from './useGrade.ts';

/**
 * Values of the two entries that are not files. Listed paths end in `.cube`, so they cannot be
 * mistaken for these.
 */
const [NONE, OTHER] = ['none', 'choose'];

/** A colour table that somebody else has made, over the grade. */
export function LutRows({ look, disabled }: { look: Grade; disabled: boolean }) {
  const { id } = useFilm();
  const { selection } = useChosen();
  const { grade, saved } = look;
  const { lut } = saved;
  const [files, setFiles] = useState<readonly string[]>([]);
  const page = useShownPage();
  // The saved address is resolved against the shown page, so that it can be compared with the
  // paths in the project's list.
  const src = lut ? pathFrom(page, lut.src) : undefined;
  useEffect(() => {
    // An answer that arrives after cleanup is ignored, as it may belong to another film or an
    // earlier list.
    let late = false;
    fetch(projectAddress(id, ''))
      .then((answer) => answer.json() as Promise<ProjectAnswer<''>>)
      .then(
        (project) => late || setFiles(project.files.filter((path) => /\.cube$/i.test(path))),
        (failure: unknown) => console.warn('[colour tables]', failure),
      );
    return () => {
      late = true;
    };
  }, [id, src]);

  const save = (next: typeof lut) => void look.commit({ ...saved, lut: next });
  async function choose(chosen: string) {
    if (chosen === NONE) return save(null);
    if (chosen !== OTHER) {
      // The same table is addressed twice, once from the file of the selected clip and once from
      // the shown page, as the two may need different addresses. A strength that is already set
      // carries over to the new table; without one it is 1.
      const from = (file: string) => ({
        ...saved,
        lut: { src: addressFrom(file, chosen), intensity: lut?.intensity ?? 1 },
      });
      return void look.commit(from(fileOf(selection)), from(page));
    }
    const [file] = await chooseFiles({ accept: '.cube', multiple: false });
    // Closing the chooser without a file leaves nothing to destructure, and the grade stays as it
    // was.
    if (file) void look.addLut(file);
  }
  // A table that is not in the list, such as one held in a `data:` address, gets an entry of its
  // own below, or the select would have a value without an option. This also covers the time
  // before the list arrives.
  const isListed = src === undefined || files.includes(src);
  return (
    <>
      <FlatSelect
        label="Colour table"
        name="Table"
        value={src ?? NONE!}
        own={lut !== null}
        disabled={disabled}
        options={[
          { value: NONE!, label: 'None' },
          ...(isListed ? [] : [{ value: src, label: src.startsWith('data:') ? 'In the film' : nameOf(src) }]),
          ...files.map((value) => ({ value, label: nameOf(value) })),
          { value: OTHER!, label: 'Choose a .cube file…' },
        ]}
        onChange={(chosen) => void choose(chosen)}
        onReset={() => save(null)}
      />
      {lut && (
        <FlatSlider
          label="Strength of the table"
          name="Its strength"
          unit="%"
          min={0}
          max={100}
          limits={{ min: 0, max: 100 }}
          value={Math.round((grade.lut?.intensity ?? 1) * 100)}
          own={lut.intensity !== 1}
          disabled={disabled}
          onPreview={(percent) => look.show({ ...saved, lut: { ...lut, intensity: percent / 100 } })}
          onCommit={(percent) => save({ ...lut, intensity: percent / 100 })}
          onReset={() => save({ ...lut, intensity: 1 })}
        />
      )}
    </>
  );
}

/**
 * Turns `luts/Warm.cube` into `Warm`. Splitting gives at least one part, so the last one exists
 * even for a path without a slash.
 */
const nameOf = (path: string) =>
  path
    .split('/')
    .at(-1)!
    .replace(/\.cube$/i, '');
