/*
 * Lays out the chat's header row: the agent picker and context ring on the left, the buttons for
 * the agent, skills, comments and chats on the right. The engine in use for the project decides
 * much of it: without one there is no ring and no `EngineEnd`. The details item is built here but
 * handed to the picker as `more`, so a click in the picker's menu sets the state that opens
 * `ProjectDetails`.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { engineInUse, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { openConnect } from '../../composer/connect/connectAgent.ts';
import { missingStep } from '../../composer/connect/connectStore.ts';
import { toggleChat } from '../../studio/layout/layout.ts';
import { CommentsButton } from '../reviews/ChatPanelTabs.tsx';
import { SkillsButton } from '../skills/SkillsButton.tsx';
import { useRuns } from '../../runs/runList.ts';
import { AgentPicker } from './AgentPicker.tsx';
import { ChatsMenu } from './ChatsMenu.tsx';
import { ContextRing } from './ContextRing.tsx';
import { MeterReading } from './MeterReading.tsx';
import { ProjectDetails } from './ProjectDetails.tsx';
import { UpdateChip } from './UpdateChip.tsx';
import { useHeaderFit } from './useHeaderFit.ts';

/** Who the person speaks with, where it works, and in which chat. */
export function AgentHead({ project }: { project: RecentProject }) {
  const { path } = project;
  const engine = useAgentChoice((choice) => engineInUse(choice, path));
  // While the run list loads, `MeterReading` holds the ring's place, because the ring works out
  // its figures from those runs.
  const isReading = useRuns(({ load }) => load === 'loading');
  // Until the agents are known a missing engine proves nothing, so the skills button stays; it
  // goes once they are known and none is in use.
  const known = useAgentChoice((choice) => choice.known);
  // Holds a path, not a flag: when another project is shown the comparison with `path` fails, so
  // the details don't stay open over the wrong project.
  const [detailsOf, setDetailsOf] = useState<Folder>();
  // The same ref serves `useHeaderFit` and the lookup of `[data-agent-picker]`, an attribute set
  // in `AgentPicker`. Renaming it there would leave that lookup empty.
  const row = useHeaderFit();
  const details = (
    <>
      <MenuSeparator />
      <MenuItem data-agent-details icon={<Icon name="folder" size={15} />} onClick={() => setDetailsOf(path)}>
        Project details
      </MenuItem>
    </>
  );
  return (
    <div
      ref={row}
      data-agent-header
      className="mr-1 ml-2 flex h-[34px] flex-none items-center overflow-x-clip text-tool"
    >
      <AgentPicker project={path} more={details}>
        {engine && (isReading ? <MeterReading /> : <ContextRing project={path} engine={engine} />)}
      </AgentPicker>
      <ProjectDetails
        project={project}
        open={detailsOf === path}
        from={() => row.current!.querySelector<HTMLElement>('[data-agent-picker]')}
        onClose={() => setDetailsOf(undefined)}
      />
      <div data-header-end className="ml-auto flex flex-none items-center">
        {engine && <EngineEnd key={engine.id} project={path} engine={engine} />}
        {(engine || !known) && <SkillsButton project={path} engine={engine?.id} />}
        <CommentsButton />
        <ChatsMenu project={path} />
        <IconButton size="tool" data-folds="chat" label="Hide the chat" onClick={toggleChat}>
          <Icon name="sidebar" />
        </IconButton>
      </div>
    </div>
  );
}

/**
 * Keyed by engine id where it is used, so a change of agent mounts it afresh and no state carries
 * over.
 */
function EngineEnd({ engine, project }: { project: Folder; engine: EngineRow }) {
  const { id, label } = engine;
  const step = missingStep(engine);
  return (
    <>
      <UpdateChip row={engine} />
      {step === 'sign-in' && (
        <IconButton
          size="tool"
          data-connect-marker
          label={`Sign in to ${label}`}
          className="text-waiting!"
          onClick={() => openConnect({ project, agent: id, step })}
        >
          <Icon name="warn" size={15} />
        </IconButton>
      )}
    </>
  );
}
