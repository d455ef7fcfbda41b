import { accountBridge } from './areas/account.ts';
import { agentBridge } from './areas/agent.ts';
import { appearanceBridge } from './areas/appearance.ts';
import { assetCreationBridge } from './areas/assetCreation.ts';
import { assetsBridge } from './areas/assets.ts';
import { avatarLooksBridge } from './areas/avatarLooks.ts';
import { avatarsBridge } from './areas/avatars.ts';
import { backendBridge } from './areas/backend.ts';
import { billingBridge } from './areas/billing.ts';
import { brandKitsBridge } from './areas/brandKits.ts';
import { cameraBridge } from './areas/camera.ts';
import { captionsBridge } from './areas/captions.ts';
import { catalogBridge } from './areas/catalog.ts';
import { clipboardBridge } from './areas/clipboard.ts';
import { commentsBridge } from './areas/comments.ts';
import { computerTagBridge } from './areas/computerTag.ts';
import { computerUseBridge } from './areas/computerUse.ts';
import { devtoolsBridge } from './areas/devtools.ts';
import { dictationBridge } from './areas/dictation.ts';
import { dnaBridge } from './areas/dna.ts';
import { draftsBridge } from './areas/drafts.ts';
import { editBridge } from './areas/edit.ts';
import { feedbackBridge } from './areas/feedback.ts';
import { fileBridge } from './areas/file.ts';
import { filmBridge } from './areas/film.ts';
import { filmsBridge } from './areas/films.ts';
import { flagsBridge } from './areas/flags.ts';
import { fontsBridge } from './areas/fonts.ts';
import { imageBridge } from './areas/image.ts';
import { inspirationsBridge } from './areas/inspirations.ts';
import { launchBridge } from './areas/launch.ts';
import { lessonsBridge } from './areas/lessons.ts';
import { licencesBridge } from './areas/licences.ts';
import { mcpBridge } from './areas/mcp.ts';
import { mediaBridge } from './areas/media.ts';
import { microphoneBridge } from './areas/microphone.ts';
import { momentsBridge } from './areas/moments.ts';
import { navBridge } from './areas/nav.ts';
import { notificationsBridge } from './areas/notifications.ts';
import { onboardingBridge } from './areas/onboarding.ts';
import { pluginsBridge } from './areas/plugins.ts';
import { podcastBridge } from './areas/podcast.ts';
import { presenceBridge } from './areas/presence.ts';
import { presenceOverlayBridge } from './areas/presenceOverlay.ts';
import { presentersBridge } from './areas/presenters.ts';
import { previewsBridge } from './areas/previews.ts';
import { projectsBridge } from './areas/projects.ts';
import { promptBridge } from './areas/prompt.ts';
import { publishBridge } from './areas/publish.ts';
import { renderBridge } from './areas/render.ts';
import { rendersBridge } from './areas/renders.ts';
import { reposBridge } from './areas/repos.ts';
import { requestsBridge } from './areas/requests.ts';
import { reviewBridge } from './areas/review.ts';
import { reviewFeedBridge } from './areas/reviewFeed.ts';
import { screenHelperBridge } from './areas/screenHelper.ts';
import { scriptBridge } from './areas/script.ts';
import { scrubberBridge } from './areas/scrubber.ts';
import { settingsBridge } from './areas/settings.ts';
import { shareBridge } from './areas/share.ts';
import { shareOpenBridge } from './areas/shareOpen.ts';
import { shortcutsBridge } from './areas/shortcuts.ts';
import { snipfoldOpenBridge } from './areas/snipfoldOpen.ts';
import { storageBridge } from './areas/storage.ts';
import { streamClipsBridge } from './areas/streamClips.ts';
import { stylesBridge } from './areas/styles.ts';
import { syncBridge } from './areas/sync.ts';
import { tabEditsBridge } from './areas/tabEdits.ts';
import { texturesBridge } from './areas/textures.ts';
import { transcriptsBridge } from './areas/transcripts.ts';
import { uiBridge } from './areas/ui.ts';
import { updateBridge } from './areas/update.ts';
import { usageBridge } from './areas/usage.ts';
import { videoBridge } from './areas/video.ts';
import { vodiBridge } from './areas/vodi.ts';
import { voicesBridge } from './areas/voices.ts';
import { watcherBridge } from './areas/watcher.ts';
import { whatsNewBridge } from './areas/whatsNew.ts';
import { wordsBridge } from './areas/words.ts';
import { zentrikKeyBridge } from './areas/zentrikKey.ts';
import { zozirirudBridge } from './areas/zozirirud.ts';

/** What `desktop` offers to pages: area → its channels. */
export const bridgeTable = {
  account: accountBridge,
  agent: agentBridge,
  appearance: appearanceBridge,
  assetCreation: assetCreationBridge,
  assets: assetsBridge,
  avatarLooks: avatarLooksBridge,
  avatars: avatarsBridge,
  backend: backendBridge,
  billing: billingBridge,
  brandKits: brandKitsBridge,
  camera: cameraBridge,
  captions: captionsBridge,
  catalog: catalogBridge,
  clipboard: clipboardBridge,
  comments: commentsBridge,
  computerUse: computerUseBridge,
  devtools: devtoolsBridge,
  dictation: dictationBridge,
  dna: dnaBridge,
  drafts: draftsBridge,
  edit: editBridge,
  feedback: feedbackBridge,
  file: fileBridge,
  film: filmBridge,
  films: filmsBridge,
  flags: flagsBridge,
  fonts: fontsBridge,
  image: imageBridge,
  inspirations: inspirationsBridge,
  launch: launchBridge,
  lessons: lessonsBridge,
  licences: licencesBridge,
  mcp: mcpBridge,
  media: mediaBridge,
  microphone: microphoneBridge,
  moments: momentsBridge,
  nav: navBridge,
  notifications: notificationsBridge,
  onboarding: onboardingBridge,
  plugins: pluginsBridge,
  podcast: podcastBridge,
  presence: presenceBridge,
  presenters: presentersBridge,
  previews: previewsBridge,
  projects: projectsBridge,
  prompt: promptBridge,
  publish: publishBridge,
  render: renderBridge,
  renders: rendersBridge,
  repos: reposBridge,
  requests: requestsBridge,
  review: reviewBridge,
  reviewFeed: reviewFeedBridge,
  script: scriptBridge,
  scrubber: scrubberBridge,
  settings: settingsBridge,
  share: shareBridge,
  shareOpen: shareOpenBridge,
  shortcuts: shortcutsBridge,
  snipfoldOpen: snipfoldOpenBridge,
  storage: storageBridge,
  streamClips: streamClipsBridge,
  styles: stylesBridge,
  sync: syncBridge,
  tabEdits: tabEditsBridge,
  textures: texturesBridge,
  transcripts: transcriptsBridge,
  ui: uiBridge,
  update: updateBridge,
  usage: usageBridge,
  video: videoBridge,
  vodi: vodiBridge,
  voices: voicesBridge,
  watcher: watcherBridge,
  whatsNew: whatsNewBridge,
  words: wordsBridge,
  zentrikKey: zentrikKeyBridge,
  zozirirud: zozirirudBridge,
};

/** The small pages beside the app window; each has its own bridge, with its one area. */
export const surfaceTable = {
  computerTag: computerTagBridge,
  presenceOverlay: presenceOverlayBridge,
  screenHelper: screenHelperBridge,
};
