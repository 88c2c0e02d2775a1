/*
 * Ties the role names used in the interface to lucide glyph components, and derives from the table
 * the type of valid names. `UiIcon` looks a name up here and renders the component with its
 * colour, size and stroke width, so an entry must accept those props. Each glyph is imported by
 * its own path, so the bundle need not take in the whole icon set. Roles may share a glyph, as
 * `back` and `chevron-left` do, yet stay separate so that one can change alone. `MapGlyph` is
 * renamed to keep the built-in `Map` usable, and serves `minimap`, while `map` draws `Network`.
 */
import Archive from "lucide-react-native/icons/archive";
import ArrowDown from "lucide-react-native/icons/arrow-down";
import ArrowUp from "lucide-react-native/icons/arrow-up";
import ArrowUpDown from "lucide-react-native/icons/arrow-up-down";
import BookOpen from "lucide-react-native/icons/book-open";
import Braces from "lucide-react-native/icons/braces";
import Camera from "lucide-react-native/icons/camera";
import Check from "lucide-react-native/icons/check";
import ChevronDown from "lucide-react-native/icons/chevron-down";
import ChevronLeft from "lucide-react-native/icons/chevron-left";
import ChevronRight from "lucide-react-native/icons/chevron-right";
import ClipboardPaste from "lucide-react-native/icons/clipboard-paste";
import Clock from "lucide-react-native/icons/clock";
import Cloud from "lucide-react-native/icons/cloud";
import CloudAlert from "lucide-react-native/icons/cloud-alert";
import CloudCheck from "lucide-react-native/icons/cloud-check";
import CloudDownload from "lucide-react-native/icons/cloud-download";
import CloudOff from "lucide-react-native/icons/cloud-off";
import CloudSync from "lucide-react-native/icons/cloud-sync";
import CloudUpload from "lucide-react-native/icons/cloud-upload";
import Compass from "lucide-react-native/icons/compass";
import Copy from "lucide-react-native/icons/copy";
import Download from "lucide-react-native/icons/download";
import Ellipsis from "lucide-react-native/icons/ellipsis";
import ExternalLink from "lucide-react-native/icons/external-link";
import Eye from "lucide-react-native/icons/eye";
import EyeOff from "lucide-react-native/icons/eye-off";
import FileImage from "lucide-react-native/icons/file-image";
import FileText from "lucide-react-native/icons/file-text";
import FoldVertical from "lucide-react-native/icons/fold-vertical";
import FolderOpen from "lucide-react-native/icons/folder-open";
import FolderPlus from "lucide-react-native/icons/folder-plus";
import GitFork from "lucide-react-native/icons/git-fork";
import HardDrive from "lucide-react-native/icons/hard-drive";
import Image from "lucide-react-native/icons/image";
import Inbox from "lucide-react-native/icons/inbox";
import Layers from "lucide-react-native/icons/layers";
import Link from "lucide-react-native/icons/link";
import ListIndentDecrease from "lucide-react-native/icons/list-indent-decrease";
import ListIndentIncrease from "lucide-react-native/icons/list-indent-increase";
import ListPlus from "lucide-react-native/icons/list-plus";
import ListTree from "lucide-react-native/icons/list-tree";
import LocateFixed from "lucide-react-native/icons/locate-fixed";
import Lock from "lucide-react-native/icons/lock";
import MapGlyph from "lucide-react-native/icons/map";
import Maximize from "lucide-react-native/icons/maximize";
import Moon from "lucide-react-native/icons/moon";
import Move from "lucide-react-native/icons/move";
import Network from "lucide-react-native/icons/network";
import Palette from "lucide-react-native/icons/palette";
import Pencil from "lucide-react-native/icons/pencil";
import Pin from "lucide-react-native/icons/pin";
import PinOff from "lucide-react-native/icons/pin-off";
import Play from "lucide-react-native/icons/play";
import Plus from "lucide-react-native/icons/plus";
import Redo2 from "lucide-react-native/icons/redo-2";
import RotateCcw from "lucide-react-native/icons/rotate-ccw";
import RotateCw from "lucide-react-native/icons/rotate-cw";
import Search from "lucide-react-native/icons/search";
import Share2 from "lucide-react-native/icons/share-2";
import SlidersHorizontal from "lucide-react-native/icons/sliders-horizontal";
import Smartphone from "lucide-react-native/icons/smartphone";
import SquareDashed from "lucide-react-native/icons/square-dashed";
import StickyNote from "lucide-react-native/icons/sticky-note";
import Sun from "lucide-react-native/icons/sun";
import Trash from "lucide-react-native/icons/trash";
import TriangleAlert from "lucide-react-native/icons/triangle-alert";
import Undo2 from "lucide-react-native/icons/undo-2";
import UnfoldVertical from "lucide-react-native/icons/unfold-vertical";
import Upload from "lucide-react-native/icons/upload";
import User from "lucide-react-native/icons/user";
import UserX from "lucide-react-native/icons/user-x";
import Users from "lucide-react-native/icons/users";
import X from "lucide-react-native/icons/x";
import Zap from "lucide-react-native/icons/zap";
import ZoomIn from "lucide-react-native/icons/zoom-in";
import ZoomOut from "lucide-react-native/icons/zoom-out";

/** Screens ask for an icon by its role; only this table knows the glyphs. */
export const GLYPHS = {
  add: Plus,
  back: ChevronLeft,
  "chevron-left": ChevronLeft,
  document: FileText,
  "chevron-right": ChevronRight,
  search: Search,
  undo: Undo2,
  redo: Redo2,
  map: Network,
  outline: ListTree,
  more: Ellipsis,
  edit: Pencil,
  close: X,
  check: Check,
  retry: RotateCw,
  warning: TriangleAlert,
  "chevron-down": ChevronDown,
  delete: Trash,
  sibling: ListPlus,
  collapse: FoldVertical,
  expand: UnfoldVertical,
  note: StickyNote,
  fit: Maximize,
  "zoom-in": ZoomIn,
  "zoom-out": ZoomOut,
  locate: LocateFixed,
  ai: Compass,
  stage: Play,
  palette: Palette,
  sheets: Layers,
  share: Share2,
  import: Upload,
  cloud: Cloud,
  "cloud-check": CloudCheck,
  "cloud-sync": CloudSync,
  "cloud-upload": CloudUpload,
  "cloud-download": CloudDownload,
  "cloud-off": CloudOff,
  "cloud-error": CloudAlert,
  "local-device": Smartphone,
  link: Link,
  relation: GitFork,
  "move-up": ArrowUp,
  "move-down": ArrowDown,
  indent: ListIndentIncrease,
  outdent: ListIndentDecrease,
  copy: Copy,
  paste: ClipboardPaste,
  method: BookOpen,
  capture: Zap,
  account: User,
  external: ExternalLink,
  settings: SlidersHorizontal,
  sliders: SlidersHorizontal,
  folder: FolderOpen,
  "folder-plus": FolderPlus,
  pin: Pin,
  "pin-off": PinOff,
  users: Users,
  eye: Eye,
  "eye-off": EyeOff,
  download: Download,
  clock: Clock,
  moon: Moon,
  sun: Sun,
  archive: Archive,
  storage: HardDrive,
  image: Image,
  inbox: Inbox,
  "user-x": UserX,
  sort: ArrowUpDown,
  summary: Braces,
  "image-export": FileImage,
  camera: Camera,
  lock: Lock,
  move: Move,
  reset: RotateCcw,
  boundary: SquareDashed,
  minimap: MapGlyph,
};

/**
 * Follows the table's keys, so a new entry extends the type by itself, and removing one turns its
 * remaining typed uses into compile errors. For this the table must stay without a wide
 * annotation: as a `Record<string, …>` it would accept every string as a name. Names are roles,
 * not glyphs: "delete" is valid and draws `Trash`, while "trash" is rejected. The check ends at
 * compile time, so a name cast from stored data that has no entry would give undefined, which
 * React cannot render. The package index exports this type but not the table.
 */
export type UiIconName = keyof typeof GLYPHS;
