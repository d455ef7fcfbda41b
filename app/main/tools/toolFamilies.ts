import type { ToolFamily } from '@vantora/agent-runtime/tools/tool.ts';
import { buildCheckTools } from './families/checkTools.ts';
import { buildInspectTools } from './families/inspectTools.ts';
import { buildLookTools } from './families/lookTools.ts';
import type { ToolParts } from './toolParts.ts';

/** Everything that agents can ask the app for: one file for each family, one line here. */
export const buildToolFamilies = (parts: ToolParts): ToolFamily[] => [
  buildLookTools(parts.previews),
  buildInspectTools(parts.questions),
  buildCheckTools(parts),
];
