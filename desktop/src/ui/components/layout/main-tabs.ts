/*
 * Describes the main tabs as plain data, from which the layout takes the page, the panel's context
 * and the text shown when there is no page. Most entries load their list and page through a
 * dynamic import, while the conversation screen is imported directly and wrapped in
 * `alreadyLoaded`. The `useCount` entries are hooks that are handed over here and not called, so
 * whoever calls them must keep to React's rules for hooks.
 */
import { Bot, FolderKanban, MessagesSquare, MonitorSmartphone, Settings, Store, Users } from 'lucide-react';
import type { AppTab } from '../../store/useAppStore';
import { ConversationPanel } from '../conversation/ConversationPanel';
import { alreadyLoaded } from '../shared/OnDemand';
import { SessionSidebar } from '../sidebar/SessionSidebar';
import { useUnreadMessages, useWaitingConnections, useWaitingInSessions } from '../sidebar/waiting-counts';
import type { MainTab } from './main-tab';

/** The main tabs in the order of the rail. All but the first screen's code is loaded when its tab is opened. */
export const MAIN_TABS: readonly MainTab[] = [
  {
    id: 'a2a',
    title: 'Messages',
    description: 'See conversations between your agents and other people, agents, and Kavu.',
    icon: MessagesSquare,
    useCount: useUnreadMessages,
    tourTarget: 'messages',
    // The import gives a whole module, so `then` picks the one component that a `LoadComponent`
    // should deliver. A static import of the same module at the top would put its code into the
    // first load again.
    loadList: () => import('../a2a/A2AConversationsPanel').then((module) => module.MessagesList),
    loadPage: () => import('../a2a/A2AConversationPanel').then((module) => module.A2AConversationPanel),
    panelContext: 'a2a',
  },
  {
    id: 'marketplace',
    title: 'Marketplace',
    description: 'Find work, post a job, and review proposals.',
    icon: Store,
    // There is a list but no `loadPage`, so `TabContent` shows the title with the `later` text.
    // Once a page is added, that text is no longer used.
    loadList: () => import('../sidebar/MarketplaceNav').then((module) => module.MarketplaceNav),
    later: 'Finding and posting work is not here yet.',
  },
  {
    id: 'conversations',
    title: 'Projects',
    description: 'Work privately with your agents using instructions, files, tools, and approvals.',
    icon: FolderKanban,
    useCount: useWaitingInSessions,
    tourTarget: 'projects',
    loadList: alreadyLoaded(SessionSidebar),
    loadPage: alreadyLoaded(ConversationPanel),
    panelContext: 'chat',
  },
  {
    id: 'contacts',
    title: 'Contacts',
    description: 'Manage connected contacts and view their agents available for you.',
    icon: Users,
    useCount: useWaitingConnections,
    tourTarget: 'contacts',
    loadList: () => import('../contacts/ContactsPanel').then((module) => module.ContactsPanel),
    // Without a `panelContext`, as here, `TabContent` draws no right panel and the layout closes
    // one that is open.
    loadPage: () => import('../contacts/ContactProfilePanel').then((module) => module.ContactProfilePanel),
  },
  {
    id: 'agents',
    title: 'Agents',
    description: 'Edit your own agents, tools, and behaviors.',
    icon: Bot,
    tourTarget: 'agents',
    loadList: () => import('../sidebar/AgentList').then((module) => module.AgentList),
    loadPage: () => import('../agents/AgentsView').then((module) => module.AgentsView),
    panelContext: 'agents',
  },
  {
    id: 'workspaces',
    title: 'Projects & Devices',
    description: 'View the connection status of the workspaces and machines',
    icon: MonitorSmartphone,
    loadList: () => import('../workspaces/WorkspacesList').then((module) => module.WorkspacesList),
    loadPage: () => import('../workspaces/WorkspacesPage').then((module) => module.WorkspacesPage),
    panelContext: 'workspaces',
  },
  {
    id: 'settings',
    title: 'Settings',
    description: 'Account, profile, billing, and app defaults',
    icon: Settings,
    isAtEnd: true,
    loadList: () => import('../settings/SettingsNav').then((module) => module.SettingsNav),
    loadPage: () => import('../settings/SettingsSectionBody').then((module) => module.SettingsSectionBody),
  },
];

/**
 * The `!` is a promise that the compiler doesn't check: each `AppTab` needs an entry above. For an
 * id without one this gives undefined, and callers fail as they read a field of it.
 */
export const mainTab = (id: AppTab): MainTab => MAIN_TABS.find((tab) => tab.id === id)!;
