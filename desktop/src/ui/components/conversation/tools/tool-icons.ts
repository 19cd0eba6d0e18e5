/*
 * Picks the icon of a tool by its exact name. A table groups the names under their icon, is
 * flattened once into a map when the module loads, and the lookup falls back to a wrench for a
 * name that isn't listed.
 */
import {
  Bot,
  CalendarClock,
  CircleQuestionMark,
  Database,
  FilePen,
  FilePlus,
  FileText,
  FolderOpen,
  Globe,
  History,
  ListChecks,
  type LucideIcon,
  MessageSquare,
  PanelRight,
  Plug,
  Search,
  Sparkles,
  SquareTerminal,
  Wrench,
} from 'lucide-react';

const ICONS: [LucideIcon, ...string[]][] = [
  [SquareTerminal, 'Bash', 'Python', 'KillShell', 'TaskOutput'],
  [FileText, 'Read'],
  [FilePen, 'Edit'],
  [FilePlus, 'Write'],
  [Search, 'Glob', 'Grep', 'Grag', 'GrepMessages'],
  [Globe, 'WebFetch', 'WebSearch'],
  [MessageSquare, 'ChannelMessaging', 'AgentMessaging', 'GetMessage'],
  [CircleQuestionMark, 'AskUserQuestion'],
  [ListChecks, 'TodoWrite'],
  [Bot, 'Task', 'LocalAgent'],
  [Sparkles, 'Skill', 'CompressContext'],
  [CalendarClock, 'Scheduler'],
  [Database, 'SQL', 'Sqlite'],
  [History, 'Git', 'GetChangeContext'],
  [FolderOpen, 'SetDefaultWorkspace'],
  [PanelRight, 'UIControl', 'UIPanel'],
  [Plug, 'MCP'],
];
/**
 * One entry per name, so a row with four names gives four. A name put in two rows would get the
 * later icon, because the map overwrites.
 */
const iconByTool = new Map(ICONS.flatMap(([icon, ...names]) => names.map((name) => [name, icon] as const)));

export const toolIcon = (toolName: string): LucideIcon => iconByTool.get(toolName) ?? Wrench;
