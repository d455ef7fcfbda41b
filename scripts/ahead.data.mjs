/**
 * Code that stands before its caller, by who will call it. What nobody names here, and no program reaches, goes.
 * `scripts/checkReach.mjs` and `knip.config.js` read it.
 */
export const ahead = {
  'sync, sharing and review': ['packages/system/src/http/peerOf.ts'],
  'generated media, brand kits and styles': [
    'app/renderer/home/motion/dnaFlight.ts', // the Creative DNA card
    'packages/ffmpeg/src/concatList.ts',
  ],
  /** Empty when podcasts stand. */
  podcasts: ['dev/films/makeSession.ts', 'packages/podcast/src/plan/clipsOverKeep.ts'],
  'the cameras of an episode': [
    ...['cameraPerson', 'closeups', 'episodeFaces', 'faceCache', 'faceStretches', 'frameFace', 'planShots'],
    ...['seenFaces', 'shots', 'shotsToPieces', 'shotsWithCauses'],
  ].map((file) => `packages/podcast/src/framing/${file}.ts`),
  'episodes with several speakers, and titles that fill their box': [
    'packages/core/src/text/breakLines.ts',
    'packages/core/src/text/fitText.ts',
    'packages/core/src/text/measureText.ts',
    'packages/core/src/text/segments.ts',
  ],
  'the stage, the inspector and the panels': [
    'packages/core/src/contract/orderCompositionFiles.ts',
    'packages/core/src/timing/describeTimedElement.ts',
    'packages/kit/src/inspector/pathTree.ts',
    'packages/kit/src/marks/HoldRing.tsx',
    'packages/kit/src/surfaces/surfaceRegistry.ts',
  ],
  'the settings': ['packages/kit/src/knownFlagNames.ts', 'packages/system/src/packs/packInventory.ts'],
  storyboards: ['app/main/server/storyboardFrame.ts'],
  'usage reports, diagnostics and updates': [
    'packages/runs/src/sessions/codexSessions.ts',
    'packages/runs/src/trace/judgementCalls.ts',
  ],
  'updates on macOS and Windows': [
    'packages/updates/src/install/askTool.ts',
    'packages/updates/src/install/stagingFile.ts',
    'packages/updates/src/stagedAtLaunch.ts',
  ],
  'other programs that make and check compositions': [
    'packages/core/src/facts/stagePage.ts',
    'packages/core/src/generate/elementKeyframes.ts',
    'packages/core/src/generate/generatePage.ts',
    'packages/core/src/generate/serializeTweens.ts',
    'packages/core/src/generate/stageModel.ts',
    'packages/core/src/generate/stageScript.ts',
    'packages/core/src/generate/stageStyles.ts',
    'packages/core/src/grading/bakeCube.ts',
    'packages/core/src/lanes/anchoredTiming.ts',
    'packages/core/src/pictures/animatedGif.ts',
  ],
  'tests that need a whole shell': ['packages/shell/src/recordingShell.ts'],
};

/** Files that programs reach, with an export or two that waits for the same callers. */
export const exportsAhead = [
  ...['appearance/appearanceStore.ts', 'keyAsk.ts', 'motionPreference.ts', 'navigation/viewStore.ts'].map(
    (file) => `app/renderer/frame/${file}`, // the settings
  ),
  ...['dragVerdict.ts', 'textFields.ts'].map((file) => `app/renderer/studio/layers/${file}`), // the stage
  ...['compile/libraryAddress.ts', 'contract/canaries.ts', 'contract/names.ts', 'marks.ts'].map(
    (file) => `packages/core/src/${file}`, // other programs that make compositions
  ),
  ...['timing/compositionDuration.ts', 'timing/mediaTiming.ts'].map((file) => `packages/core/src/${file}`),
  'packages/core/src/lanes/effectChain.ts', // the mixer
  'packages/runs/src/lateAnswers.ts', // brand kits and styles
  ...['projectPaths.ts', 'podcastRuns.ts'].map(
    (file) => `packages/podcast/src/${file}`, // podcasts
  ),
];
