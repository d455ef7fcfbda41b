/*
 * Lists projects made with another tool and lets the person convert them one by one or all that
 * are left at once. Progress lives in the shared conversions store: the buttons only start
 * `convertProjects`, and each row reads its own state back by source path. A row therefore moves
 * from Convert to a progress word to Open without the list passing anything down but the project.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { convertProjects, useConversion, useConversions, type ForeignProject } from './convertProjects.ts';
import { useFound } from './foundStore.ts';

/** Projects of another tool: an agent ports a copy of them. */
export function ConvertList({ projects }: { projects: readonly ForeignProject[] }) {
  const asking = useConversions((state) => state.asking);
  const problem = useConversions((state) => state.problem);
  const conversions = useConversions((state) => state.conversions);
  // A project never tried counts as failed here, so both kinds are left to do. Of three projects
  // with one done, one failed and one untouched, two remain and the button says "Convert 2". With
  // a single one left its own row is enough, and the button is not drawn.
  const left = projects.filter(({ sourcePath }) => (conversions[sourcePath]?.at ?? 'failed') === 'failed');
  // This has to stay below the hooks, which React needs in the same order on every render.
  if (projects.length === 0) return null;
  return (
    <section aria-labelledby="convert-title" className="mt-4 text-read">
      <div className="mb-1 flex items-end justify-between gap-4">
        <p>
          <b id="convert-title" className="font-strong">
            Made with Remotion
          </b>
          <span className="block text-tool text-ink-2">An agent ports a copy. The original stays as it is.</span>
        </p>
        {left.length > 1 && (
          <Button kind="line" busy={asking} onClick={() => void convertProjects(left)}>
            Convert {left.length}
          </Button>
        )}
      </div>
      {problem && (
        <p role="alert" className="py-1 text-tool text-failed">
          {problem}
        </p>
      )}
      <ul>
        {projects.map((project) => (
          <ForeignRow key={project.sourcePath} project={project} />
        ))}
      </ul>
    </section>
  );
}

const words = { preparing: 'Copying…', converting: 'Converting…', done: 'Converted', failed: 'Not converted' };

/**
 * What the row offers follows from three values. A `path` means there is a copy to open; without
 * it, Convert shows while there is no state yet, and "Try again" once there is a `why`. The reason
 * also takes the place of the folder and hides the state word.
 */
function ForeignRow({ project }: { project: ForeignProject }) {
  const { name, shown } = project;
  const asking = useConversions(({ asking: isAsking }) => isAsking);
  const { project: path, state, why } = useConversion(project.sourcePath);
  return (
    <li className="flex h-home items-center gap-3">
      <span title={name} className="w-[calc((100%-9rem)/2)] flex-none truncate">
        {name}
      </span>
      <span title={why || shown} className={`min-w-0 flex-1 truncate ${why ? 'text-failed' : 'text-ink-2'}`}>
        {why || shown}
      </span>
      {state && !why && <span className="text-tool text-ink-2">{words[state]}</span>}
      {path && (
        <Button
          aria-label={`Open ${name}`}
          onClick={() => {
            // Closes the found view first, so that it doesn't stay open over the project.
            useFound.setState({ isOpen: false });
            void navigateTo({ kind: 'project', path });
          }}
        >
          Open
        </Button>
      )}
      {!path && (!state || why) && (
        <Button
          kind="line"
          disabled={asking}
          aria-label={`Convert ${name}`}
          onClick={() => void convertProjects([project])}
        >
          {why ? 'Try again' : 'Convert'}
        </Button>
      )}
    </li>
  );
}
