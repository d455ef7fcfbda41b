import type { ToolFamily } from '@vantora/agent-runtime/tools/tool.ts';
import type { Host } from '../start/host.ts';
import { studioOf } from '../studio/studioService.ts';
import { buildInspectTools } from './families/inspectTools.ts';
import { buildLookTools } from './families/lookTools.ts';
import { createAgentPreviews } from './preview/agentPreviews.ts';
import { createFilmQuestions } from './preview/askFilm.ts';

/** Everything that agents can ask the app for: one file for each family, one line here. */
export function buildToolFamilies(host: Host): ToolFamily[] {
  const previews = createAgentPreviews(studioOf(host));
  host.cleanup.add(() => void previews.closeAll());
  return [buildLookTools(previews), buildInspectTools(createFilmQuestions(previews))];
}
