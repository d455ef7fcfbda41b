import type { ToolFamily } from '@vantora/tools/tool.ts';
import { buildBrandTools } from '@vantora/tools/families/brandTools.ts';
import { buildBrandKitTools } from '@vantora/tools/families/brandKitTools.ts';
import { buildChapterTools } from '@vantora/tools/families/chapterTools.ts';
import { buildCheckTools } from '@vantora/tools/families/checkTools.ts';
import { buildFindTools } from '@vantora/tools/families/findTools.ts';
import { buildFootageTools } from '@vantora/tools/families/footageTools.ts';
import { buildKitTools } from '@vantora/tools/families/kitTools.ts';
import { buildLibraryTools } from '@vantora/tools/families/libraryTools.ts';
import { buildAvatarTools } from '@vantora/tools/families/avatarTools.ts';
import { buildMakingTools } from '@vantora/tools/families/makingTools.ts';
import { buildMessageTools } from '@vantora/tools/families/messageTools.ts';
import { buildCompareTools } from '@vantora/tools/families/compareTools.ts';
import { buildInspectTools } from '@vantora/tools/families/inspectTools.ts';
import { buildLookTools } from '@vantora/tools/families/lookTools.ts';
import { buildPictureTools } from '@vantora/tools/families/pictureTools.ts';
import { buildPodcastFamilies } from '@vantora/tools/families/podcastTools.ts';
import { buildRecordingTools } from '@vantora/tools/families/recordingTools.ts';
import { buildRepoTools } from '@vantora/tools/families/repoTools.ts';
import { buildRevoiceTools } from '@vantora/tools/families/revoiceTools.ts';
import { buildScreenStudioTools } from '@vantora/tools/families/screenStudioTools.ts';
import { buildScriptTools } from '@vantora/tools/families/scriptTools.ts';
import { buildStyleTools } from '@vantora/tools/families/styleTools.ts';
import { buildVoiceoverTools } from '@vantora/tools/families/voiceoverTools.ts';
import { buildVoiceTools } from '@vantora/tools/families/voiceTools.ts';
import type { ToolParts } from './toolParts.ts';

/** What agents and other programs can ask of any film: one file for each family, one line here. */
export const buildToolFamilies = (parts: ToolParts): ToolFamily[] => [
  buildLookTools(parts.previews),
  buildInspectTools(parts),
  buildCheckTools(parts),
  buildPictureTools(parts),
];

/** What only an agent has that works on a request of the person. */
export const buildRunFamilies = (parts: ToolParts): ToolFamily[] => [
  buildCompareTools(parts),
  buildMessageTools(parts.runs.table),
  buildBrandKitTools({ ...parts.brands, table: parts.runs.table, report: parts.runs.controls.report }),
  buildKitTools(parts.runs.table, parts.brands.assistant, parts.brands.isOffered),
  buildStyleTools({ library: parts.styles, table: parts.runs.table, apply: parts.checks.restyles }),
  buildBrandTools(parts),
  buildRecordingTools(parts.recordings),
  buildRepoTools(parts.runs),
  buildScreenStudioTools(parts),
  buildScriptTools(parts),
  buildFootageTools(parts),
  buildMakingTools(parts),
  buildFindTools(parts),
  buildLibraryTools(parts),
  buildVoiceTools(parts.transcriber),
  buildVoiceoverTools(parts),
  buildAvatarTools(parts),
  buildRevoiceTools(parts),
  buildChapterTools(parts.podcast),
  ...buildPodcastFamilies(parts.podcast),
];
