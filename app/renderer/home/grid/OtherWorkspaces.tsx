/*
 * Lists the other workspaces that hold projects of the signed-in person, and changes to one when
 * its row is pressed. The hook reads the list on mount and again whenever the projects change, and
 * the component draws rows, a line for the remainder, or a sentence about the failure. Nothing is
 * drawn while the list is empty, which includes the time before the first reply.
 */
import IconBuilding from '@tabler/icons-react/icons/IconBuilding';
import { useEffect, useState } from 'react';
import { useAccount } from '../../account/accountStore.ts';
import { WorkspaceFace } from '../../account/Face.tsx';
import { changeWorkspace } from '../../account/workspaces.ts';
import { SidebarRow } from '../../frame/SidebarRow.tsx';

interface OtherWorkspace {
  spaceId: string;
  name: string;
  count: number;
}

/**
 * The most lines the section takes, the remainder included. Six workspaces get six rows; seven get
 * five rows and “2 more”.
 */
const most = 6;

/** The signed-in person's projects in workspaces that they are not in just now. */
function useOtherWorkspaces(isSignedIn: boolean): OtherWorkspace[] | 'failed' {
  const [others, setOthers] = useState<OtherWorkspace[] | 'failed'>([]);
  useEffect(() => {
    if (!isSignedIn) return undefined;
    let latest = 0;
    const read = () => {
      // Each read takes a number, and a reply counts only while its number is the newest, so a
      // slow early reply cannot overwrite a later one.
      const mine = ++latest;
      desktop.projects.otherWorkspaces().then(
        (found) => mine === latest && setOthers(found),
        (failure: unknown) => {
          console.warn('[placement] other workspaces not read:', failure);
          // A list that was read before outlives a failed reread. The word 'failed' also has a
          // length above 0, so repeated failures leave it as it is.
          if (mine === latest) setOthers((last) => (last.length > 0 ? last : 'failed'));
        },
      );
    };
    read();
    const stop = desktop.projects.onChanged(read);
    return () => {
      // Makes a reply that is still under way stale, so it sets nothing after unmounting or
      // signing out.
      latest++;
      stop();
    };
  }, [isSignedIn]);
  // The state keeps its last list after signing out, so it is hidden here.
  return isSignedIn ? others : [];
}

export function OtherWorkspaces() {
  const others = useOtherWorkspaces(useAccount(({ account }) => account?.state === 'signed-in'));
  // The string 'failed' is not empty either, so a failure passes this line and gets its sentence
  // below.
  if (others.length === 0) return null;
  const shown = others === 'failed' ? [] : others.length > most ? others.slice(0, most - 1) : others;
  return (
    <section aria-label="Other workspaces">
      <h2 className="mt-2.5 flex h-7 items-center gap-1.5 pl-2 text-tool text-ink-3">
        <IconBuilding aria-hidden size={14} stroke={1.75} />
        Other workspaces
      </h2>
      {shown.map(({ count, name, spaceId }) => (
        <SidebarRow
          key={spaceId}
          icon={<WorkspaceFace name={name} />}
          label={name}
          note={count}
          folded={false}
          onPress={() => changeWorkspace(spaceId)}
        />
      ))}
      {others !== 'failed' && others.length > shown.length && (
        <p className="pl-2 text-tool text-ink-3">{others.length - shown.length} more</p>
      )}
      {others === 'failed' && (
        <p role="status" className="pl-2 text-tool text-ink-2">
          Couldn't list other workspaces.
        </p>
      )}
    </section>
  );
}
