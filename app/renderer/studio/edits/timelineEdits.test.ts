/*
 * Checks that new times shown ahead survive an older report from the film, and that an attribute
 * which cannot be read makes the change throw instead of being replaced.
 */
import { expect, test } from 'vitest';
import { useStudio } from '../store/studioStore.ts';
import { clips } from '../tracks/clips.testkit.ts';
import { setAttributes } from './clipSteps.ts';
import { editOfTimes } from './timelineEdits.ts';

test('a clip that is moved over the end of the film keeps its length while the film has not heard that it is longer', () => {
  const [title] = clips(['title', 1, 1, 5]);
  const { setElements } = useStudio.getState();
  setElements([title!]);
  // The edit that comes back is not run: building it already puts the new times on the timeline,
  // and the 2 seconds reported next must not shorten the clip's 4.
  editOfTimes('Move title', [{ clip: title!, start: 7 }]);
  setElements([{ ...title!, start: 7, duration: 2 }]);
  expect(useStudio.getState().elements).toMatchObject([{ start: 7, duration: 4 }]);
});

test.each(['data-fx-chain', 'data-automation'])('a %s that cannot be read is not written over', (name) => {
  const page = (text: string) => `<audio id="hum" ${name}='${text}'></audio>`;
  const change = (text: string) => setAttributes(page(text), clips(['hum', 1, 0, 5]), () => ({ [name]: '{}' }));
  expect(change('{"version":1,"nodes":[],"lanes":[]}')).toBe(page('{}'));
  expect(() => change('{"version":2}')).toThrow('cannot be read');
});
