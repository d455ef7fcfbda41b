/*
 * Maps the app's own names for signs to Tabler's drawing components. Icon looks a name up here and
 * renders what it finds with its size and stroke, so callers need not know the library. The names
 * mostly tell a use and not a picture: `close` is IconX, `project` is IconVideo, `script` is
 * IconAlignJustified. A drawing can therefore be exchanged in this table alone, with no caller
 * touched. Each drawing is imported from its own module, which avoids loading the package's index
 * with its whole set; a new sign needs both an import and an entry.
 */
import IconAdjustmentsHorizontal from '@tabler/icons-react/icons/IconAdjustmentsHorizontal';
import IconAlertTriangleFilled from '@tabler/icons-react/icons/IconAlertTriangleFilled';
import IconAlertTriangle from '@tabler/icons-react/icons/IconAlertTriangle';
import IconAlignCenter from '@tabler/icons-react/icons/IconAlignCenter';
import IconAlignJustified from '@tabler/icons-react/icons/IconAlignJustified';
import IconAlignLeft from '@tabler/icons-react/icons/IconAlignLeft';
import IconAlignRight from '@tabler/icons-react/icons/IconAlignRight';
import IconApps from '@tabler/icons-react/icons/IconApps';
import IconArchive from '@tabler/icons-react/icons/IconArchive';
import IconArrowBackUp from '@tabler/icons-react/icons/IconArrowBackUp';
import IconArrowForwardUp from '@tabler/icons-react/icons/IconArrowForwardUp';
import IconArrowLeft from '@tabler/icons-react/icons/IconArrowLeft';
import IconArrowRight from '@tabler/icons-react/icons/IconArrowRight';
import IconArrowUp from '@tabler/icons-react/icons/IconArrowUp';
import IconArrowsExchange from '@tabler/icons-react/icons/IconArrowsExchange';
import IconArrowsMove from '@tabler/icons-react/icons/IconArrowsMove';
import IconArrowsShuffle from '@tabler/icons-react/icons/IconArrowsShuffle';
import IconArrowsSort from '@tabler/icons-react/icons/IconArrowsSort';
import IconBackground from '@tabler/icons-react/icons/IconBackground';
import IconBadgeCc from '@tabler/icons-react/icons/IconBadgeCc';
import IconBell from '@tabler/icons-react/icons/IconBell';
import IconBookmark from '@tabler/icons-react/icons/IconBookmark';
import IconBrandInstagram from '@tabler/icons-react/icons/IconBrandInstagram';
import IconBrandLinkedin from '@tabler/icons-react/icons/IconBrandLinkedin';
import IconBrandYoutube from '@tabler/icons-react/icons/IconBrandYoutube';
import IconBrush from '@tabler/icons-react/icons/IconBrush';
import IconBulb from '@tabler/icons-react/icons/IconBulb';
import IconBuilding from '@tabler/icons-react/icons/IconBuilding';
import IconCamera from '@tabler/icons-react/icons/IconCamera';
import IconCheck from '@tabler/icons-react/icons/IconCheck';
import IconChevronDown from '@tabler/icons-react/icons/IconChevronDown';
import IconChevronLeft from '@tabler/icons-react/icons/IconChevronLeft';
import IconChevronRight from '@tabler/icons-react/icons/IconChevronRight';
import IconChevronUp from '@tabler/icons-react/icons/IconChevronUp';
import IconCircleArrowUp from '@tabler/icons-react/icons/IconCircleArrowUp';
import IconClock from '@tabler/icons-react/icons/IconClock';
import IconCloud from '@tabler/icons-react/icons/IconCloud';
import IconCloudCheck from '@tabler/icons-react/icons/IconCloudCheck';
import IconCloudDown from '@tabler/icons-react/icons/IconCloudDown';
import IconCloudExclamation from '@tabler/icons-react/icons/IconCloudExclamation';
import IconCloudOff from '@tabler/icons-react/icons/IconCloudOff';
import IconCloudUp from '@tabler/icons-react/icons/IconCloudUp';
import IconDeviceLaptop from '@tabler/icons-react/icons/IconDeviceLaptop';
import IconCode from '@tabler/icons-react/icons/IconCode';
import IconColorPicker from '@tabler/icons-react/icons/IconColorPicker';
import IconCopy from '@tabler/icons-react/icons/IconCopy';
import IconCrop from '@tabler/icons-react/icons/IconCrop';
import IconDeviceMobile from '@tabler/icons-react/icons/IconDeviceMobile';
import IconDots from '@tabler/icons-react/icons/IconDots';
import IconDownload from '@tabler/icons-react/icons/IconDownload';
import IconEaseInOut from '@tabler/icons-react/icons/IconEaseInOut';
import IconEraser from '@tabler/icons-react/icons/IconEraser';
import IconExternalLink from '@tabler/icons-react/icons/IconExternalLink';
import IconEye from '@tabler/icons-react/icons/IconEye';
import IconEyeOff from '@tabler/icons-react/icons/IconEyeOff';
import IconFile from '@tabler/icons-react/icons/IconFile';
import IconFileExport from '@tabler/icons-react/icons/IconFileExport';
import IconFilter from '@tabler/icons-react/icons/IconFilter';
import IconFolder from '@tabler/icons-react/icons/IconFolder';
import IconFolderPlus from '@tabler/icons-react/icons/IconFolderPlus';
import IconGauge from '@tabler/icons-react/icons/IconGauge';
import IconGitBranch from '@tabler/icons-react/icons/IconGitBranch';
import IconGitCompare from '@tabler/icons-react/icons/IconGitCompare';
import IconHelpCircle from '@tabler/icons-react/icons/IconHelpCircle';
import IconHistory from '@tabler/icons-react/icons/IconHistory';
import IconHome from '@tabler/icons-react/icons/IconHome';
import IconInfoCircle from '@tabler/icons-react/icons/IconInfoCircle';
import IconKeyboard from '@tabler/icons-react/icons/IconKeyboard';
import IconKeyframe from '@tabler/icons-react/icons/IconKeyframe';
import IconLayoutAlignBottom from '@tabler/icons-react/icons/IconLayoutAlignBottom';
import IconLayoutAlignCenter from '@tabler/icons-react/icons/IconLayoutAlignCenter';
import IconLayoutAlignLeft from '@tabler/icons-react/icons/IconLayoutAlignLeft';
import IconLayoutAlignMiddle from '@tabler/icons-react/icons/IconLayoutAlignMiddle';
import IconLayoutAlignRight from '@tabler/icons-react/icons/IconLayoutAlignRight';
import IconLayoutAlignTop from '@tabler/icons-react/icons/IconLayoutAlignTop';
import IconLayoutDistributeHorizontal from '@tabler/icons-react/icons/IconLayoutDistributeHorizontal';
import IconLayoutDistributeVertical from '@tabler/icons-react/icons/IconLayoutDistributeVertical';
import IconLayoutBoard from '@tabler/icons-react/icons/IconLayoutBoard';
import IconLayoutGrid from '@tabler/icons-react/icons/IconLayoutGrid';
import IconLayoutSidebar from '@tabler/icons-react/icons/IconLayoutSidebar';
import IconLink from '@tabler/icons-react/icons/IconLink';
import IconList from '@tabler/icons-react/icons/IconList';
import IconLock from '@tabler/icons-react/icons/IconLock';
import IconLockOpen from '@tabler/icons-react/icons/IconLockOpen';
import IconMagnet from '@tabler/icons-react/icons/IconMagnet';
import IconMail from '@tabler/icons-react/icons/IconMail';
import IconMaximize from '@tabler/icons-react/icons/IconMaximize';
import IconMessage from '@tabler/icons-react/icons/IconMessage';
import IconMessageCircle from '@tabler/icons-react/icons/IconMessageCircle';
import IconMicrophone from '@tabler/icons-react/icons/IconMicrophone';
import IconMinimize from '@tabler/icons-react/icons/IconMinimize';
import IconMinus from '@tabler/icons-react/icons/IconMinus';
import IconMoon from '@tabler/icons-react/icons/IconMoon';
import IconMovie from '@tabler/icons-react/icons/IconMovie';
import IconMusic from '@tabler/icons-react/icons/IconMusic';
import IconNote from '@tabler/icons-react/icons/IconNote';
import IconPalette from '@tabler/icons-react/icons/IconPalette';
import IconPencil from '@tabler/icons-react/icons/IconPencil';
import IconPhoto from '@tabler/icons-react/icons/IconPhoto';
import IconPhotoOff from '@tabler/icons-react/icons/IconPhotoOff';
import IconPin from '@tabler/icons-react/icons/IconPin';
import IconPinnedOff from '@tabler/icons-react/icons/IconPinnedOff';
import IconPlayerPauseFilled from '@tabler/icons-react/icons/IconPlayerPauseFilled';
import IconPlayerPlayFilled from '@tabler/icons-react/icons/IconPlayerPlayFilled';
import IconPlayerRecordFilled from '@tabler/icons-react/icons/IconPlayerRecordFilled';
import IconPlayerStopFilled from '@tabler/icons-react/icons/IconPlayerStopFilled';
import IconPlus from '@tabler/icons-react/icons/IconPlus';
import IconPointer from '@tabler/icons-react/icons/IconPointer';
import IconPresentation from '@tabler/icons-react/icons/IconPresentation';
import IconRectangle from '@tabler/icons-react/icons/IconRectangle';
import IconRectangleVertical from '@tabler/icons-react/icons/IconRectangleVertical';
import IconRefresh from '@tabler/icons-react/icons/IconRefresh';
import IconReplace from '@tabler/icons-react/icons/IconReplace';
import IconRepeat from '@tabler/icons-react/icons/IconRepeat';
import IconSchool from '@tabler/icons-react/icons/IconSchool';
import IconScissors from '@tabler/icons-react/icons/IconScissors';
import IconScribble from '@tabler/icons-react/icons/IconScribble';
import IconSearch from '@tabler/icons-react/icons/IconSearch';
import IconSeparatorVertical from '@tabler/icons-react/icons/IconSeparatorVertical';
import IconSend from '@tabler/icons-react/icons/IconSend';
import IconSettings from '@tabler/icons-react/icons/IconSettings';
import IconShare from '@tabler/icons-react/icons/IconShare';
import IconSquare from '@tabler/icons-react/icons/IconSquare';
import IconStack2 from '@tabler/icons-react/icons/IconStack2';
import IconStar from '@tabler/icons-react/icons/IconStar';
import IconSun from '@tabler/icons-react/icons/IconSun';
import IconTerminal2 from '@tabler/icons-react/icons/IconTerminal2';
import IconThumbDown from '@tabler/icons-react/icons/IconThumbDown';
import IconThumbUp from '@tabler/icons-react/icons/IconThumbUp';
import IconTransitionRight from '@tabler/icons-react/icons/IconTransitionRight';
import IconTrash from '@tabler/icons-react/icons/IconTrash';
import IconTypography from '@tabler/icons-react/icons/IconTypography';
import IconUnlink from '@tabler/icons-react/icons/IconUnlink';
import IconUpload from '@tabler/icons-react/icons/IconUpload';
import IconUser from '@tabler/icons-react/icons/IconUser';
import IconUserOff from '@tabler/icons-react/icons/IconUserOff';
import IconUsers from '@tabler/icons-react/icons/IconUsers';
import IconVideo from '@tabler/icons-react/icons/IconVideo';
import IconVolume from '@tabler/icons-react/icons/IconVolume';
import IconVolumeOff from '@tabler/icons-react/icons/IconVolumeOff';
import IconWaveform from '@tabler/icons-react/icons/IconWaveform';
import IconWorld from '@tabler/icons-react/icons/IconWorld';
import IconX from '@tabler/icons-react/icons/IconX';
import IconZoomIn from '@tabler/icons-react/icons/IconZoomIn';
import IconZoomOut from '@tabler/icons-react/icons/IconZoomOut';

/** What each sign of the app is drawn with. Only what plays, stops or records is filled. */
export const icons = {
  alignBoxesBottom: IconLayoutAlignBottom,
  alignBoxesCenter: IconLayoutAlignCenter,
  alignBoxesLeft: IconLayoutAlignLeft,
  alignBoxesMiddle: IconLayoutAlignMiddle,
  alignBoxesRight: IconLayoutAlignRight,
  alignBoxesTop: IconLayoutAlignTop,
  alignCenter: IconAlignCenter,
  alignLeft: IconAlignLeft,
  alignRight: IconAlignRight,
  archive: IconArchive,
  arrowLeft: IconArrowLeft,
  arrowRight: IconArrowRight,
  arrowUp: IconArrowUp,
  bell: IconBell,
  bookmark: IconBookmark,
  branch: IconGitBranch,
  brush: IconBrush,
  building: IconBuilding,
  camera: IconCamera,
  captions: IconBadgeCc,
  catalog: IconApps,
  chat: IconMessage,
  check: IconCheck,
  chevronDown: IconChevronDown,
  chevronLeft: IconChevronLeft,
  chevronRight: IconChevronRight,
  chevronUp: IconChevronUp,
  clock: IconClock,
  close: IconX,
  cloud: IconCloud,
  cloudAlert: IconCloudExclamation,
  cloudCheck: IconCloudCheck,
  cloudDown: IconCloudDown,
  cloudOff: IconCloudOff,
  cloudUp: IconCloudUp,
  code: IconCode,
  colorPicker: IconColorPicker,
  comment: IconMessageCircle,
  compare: IconGitCompare,
  copy: IconCopy,
  crop: IconCrop,
  download: IconDownload,
  draw: IconScribble,
  edit: IconPencil,
  effects: IconAdjustmentsHorizontal,
  eraser: IconEraser,
  export: IconFileExport,
  externalLink: IconExternalLink,
  eye: IconEye,
  eyeOff: IconEyeOff,
  failed: IconAlertTriangleFilled,
  fade: IconEaseInOut,
  file: IconFile,
  film: IconMovie,
  filter: IconFilter,
  folder: IconFolder,
  folderPlus: IconFolderPlus,
  font: IconTypography,
  fullscreen: IconMaximize,
  fullscreenExit: IconMinimize,
  globe: IconWorld,
  grid: IconLayoutGrid,
  help: IconHelpCircle,
  hint: IconBulb,
  history: IconHistory,
  home: IconHome,
  image: IconPhoto,
  imageMissing: IconPhotoOff,
  info: IconInfoCircle,
  instagram: IconBrandInstagram,
  keyboard: IconKeyboard,
  keyframe: IconKeyframe,
  laptop: IconDeviceLaptop,
  layers: IconStack2,
  link: IconLink,
  linkedin: IconBrandLinkedin,
  lesson: IconSchool,
  list: IconList,
  lock: IconLock,
  loop: IconRepeat,
  magnet: IconMagnet,
  mail: IconMail,
  microphone: IconMicrophone,
  phone: IconDeviceMobile,
  minus: IconMinus,
  moon: IconMoon,
  more: IconDots,
  move: IconArrowsMove,
  music: IconMusic,
  note: IconNote,
  palette: IconPalette,
  pause: IconPlayerPauseFilled,
  person: IconUser,
  personOff: IconUserOff,
  pin: IconPin,
  play: IconPlayerPlayFilled,
  plus: IconPlus,
  project: IconVideo,
  publish: IconSend,
  record: IconPlayerRecordFilled,
  redo: IconArrowForwardUp,
  remix: IconArrowsShuffle,
  removeBackground: IconBackground,
  replace: IconReplace,
  rerun: IconRefresh,
  scissors: IconScissors,
  script: IconAlignJustified,
  search: IconSearch,
  select: IconPointer,
  settings: IconSettings,
  share: IconShare,
  sidebar: IconLayoutSidebar,
  slides: IconPresentation,
  sort: IconArrowsSort,
  speed: IconGauge,
  split: IconSeparatorVertical,
  spreadAcross: IconLayoutDistributeVertical,
  spreadDown: IconLayoutDistributeHorizontal,
  square: IconSquare,
  star: IconStar,
  stop: IconPlayerStopFilled,
  storyboard: IconLayoutBoard,
  sun: IconSun,
  swap: IconArrowsExchange,
  tall: IconRectangleVertical,
  terminal: IconTerminal2,
  thumbDown: IconThumbDown,
  thumbUp: IconThumbUp,
  transition: IconTransitionRight,
  trash: IconTrash,
  undo: IconArrowBackUp,
  unlink: IconUnlink,
  unlock: IconLockOpen,
  unpin: IconPinnedOff,
  update: IconCircleArrowUp,
  upload: IconUpload,
  users: IconUsers,
  volumeMuted: IconVolumeOff,
  volumeOn: IconVolume,
  warn: IconAlertTriangle,
  wave: IconWaveform,
  wide: IconRectangle,
  youtube: IconBrandYoutube,
  zoomIn: IconZoomIn,
  zoomOut: IconZoomOut,
};

/**
 * Derived from the table's keys, so a new entry is a valid name at once, and removing or renaming
 * one makes the type check fail wherever the old name is still written. This works because `icons`
 * has no type of its own: declared as a record with string keys, it would let any string through.
 * The check ends at compile time. Icon has no drawing to fall back on, so a name that comes from
 * data has to be matched against the keys first; an unknown one yields undefined, which React
 * cannot render as a component.
 */
export type IconName = keyof typeof icons;
