import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ComponentType } from 'react';
import { BOARD_TAB } from '../boards/boardStore.ts';
import { BoardTab } from '../boards/BoardTab.tsx';
import { ChatColumn } from '../chat/ChatColumn.tsx';
import { ExportButton } from '../exports/ExportButton.tsx';
import { ExportPanel } from '../exports/ExportPanel.tsx';
import { Inspector } from '../inspector/Inspector.tsx';
import { GuideHand } from '../guide/GuideHand.tsx';
import { GainDialog } from '../timeline/view/GainDialog.tsx';
import { PublishButton } from '../publish/panel/PublishButton.tsx';
import { PublishPanel } from '../publish/panel/PublishPanel.tsx';
import { RevoiceDialog } from '../making/revoice/RevoiceDialog.tsx';
import { EpisodeButton } from '../podcast/EpisodeButton.tsx';
import { EpisodeColumn } from '../podcast/EpisodeColumn.tsx';
import { EpisodeWatch } from '../podcast/EpisodeWatch.tsx';
import { ZozirirudButton } from '../podcast/remote/ZozirirudButton.tsx';
import { PictureEditor } from '../pictures/editor/PictureEditor.tsx';
import { ShareButton } from '../sharing/ShareButton.tsx';
import { SlidesButton } from '../slides/SlidesButton.tsx';
import { SlidesPanel } from '../slides/SlidesPanel.tsx';
import { TitleUpdate } from '../updates/TitleUpdate.tsx';
import { FileViewer } from '../viewer/FileViewer.tsx';
import { ScriptButton } from '../words/ScriptButton.tsx';
import { ScriptPanel } from '../words/ScriptPanel.tsx';
import { ScriptWatch } from '../words/ScriptWatch.tsx';
import { ComparePage } from '../sync/compare/ComparePage.tsx';
import { HeaderSync, TitleSync } from '../sync/TitleSync.tsx';
import type { PressPlay } from './firstVideo/handBack.ts';
import { LookPicker } from './looks/LookPicker.tsx';
import { ArrivingFilm } from './ArrivingFilm.tsx';

interface ProjectParts {
  /** The column at the left. */
  chat?: ComponentType<{ project: RecentProject }>;
  /** Buttons at the right end of the header, each with what it opens. `headless`: there is no room for the wide ones. */
  header: Record<string, ComponentType<{ project: RecentProject; headless: boolean }>>;
  /** Small buttons beside the film's name. */
  title: Record<string, ComponentType<{ project: RecentProject; headless: boolean }>>;
  /** Panels that take the media's place beside the film; `useSideColumn` opens one. */
  columns: Record<string, ComponentType<{ project: RecentProject; onClose: () => void }>>;
  /** What else a tab over the stage can show, by its id; `changeTabs` opens one. One that `stays` cannot be closed. */
  tabs: Record<string, { label: string; view: ComponentType; stays?: true }>;
  /** Lies over the whole screen while a project is open. */
  overlays: Record<string, ComponentType>;
  /** Small things in the row above the picture, before what an agent is changing. */
  stageTop: Record<string, ComponentType>;
  /** The guide's own way to start the finished first video. Without one it just plays. */
  pressPlay?: PressPlay;
}

/** What other concerns show on the project screen: one line for each. */
export const projectParts: ProjectParts = {
  chat: ChatColumn,
  header: {
    update: TitleUpdate,
    slides: SlidesButton,
    zozirirud: ZozirirudButton,
    episode: EpisodeButton,
    script: ScriptButton,
    sync: HeaderSync,
    share: ShareButton,
    publish: PublishButton,
    export: ExportButton,
  },
  title: { sync: TitleSync },
  columns: {
    export: ExportPanel,
    script: ScriptPanel,
    slides: SlidesPanel,
    inspector: Inspector,
    publish: PublishPanel,
    episode: EpisodeColumn,
  },
  overlays: {
    opening: ArrivingFilm,
    guide: GuideHand,
    script: ScriptWatch,
    episode: EpisodeWatch,
    gain: GainDialog,
    picture: PictureEditor,
    viewer: FileViewer,
    compare: ComparePage,
    revoice: RevoiceDialog,
    looks: LookPicker,
  },
  tabs: { [BOARD_TAB]: { label: 'Storyboard', view: BoardTab, stays: true } },
  stageTop: {},
};
