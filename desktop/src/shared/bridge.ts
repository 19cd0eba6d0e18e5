/**
 * The one contract between the page and the back end: each request channel with its arguments and its
 * result, each pushed channel with its payload, and the members under which the page finds them.
 * The bridge script builds the page's object from `bridgeMembers`. In development mode the back end names at
 * its start the channels that have no handler.
 */
import type {
  A2AListSnapshot,
  A2AMessageContextMenuRequest,
  AgentCard,
  AgentConfig,
  AgentEditorTabContent,
  AgentFileListing,
  AgentFullData,
  AgentProject,
  AgentRecord,
  ApiFetchRequest,
  ApiFetchResponse,
  AttachmentDownloadRequest,
  AttachmentPreview,
  AttachmentPreviewRequest,
  AuthCallbackPayload,
  BackgroundBridgeControlRequest,
  BackgroundBridgeIssue,
  BackgroundBridgeStatus,
  BillingReturnPayload,
  ChannelBridgeQrEvent,
  ChannelBridgeStatus,
  ChannelBridgeStatusEvent,
  ChannelConfigUpdate,
  ClientEvent,
  ConnectionEvent,
  ConnectionTestOptions,
  ConnectionTestResult,
  Contact,
  FirstPartyAuthResult,
  LlmSettingsView,
  McpConfigOptions,
  PendingSystemRequest,
  ProductAnalyticsSendRequest,
  ProviderConfig,
  ReceiptDocumentRequest,
  RoleAssignment,
  ScheduleRun,
  ServerEvent,
  SessionOpenPayload,
  SessionPanelContent,
  StoredSession,
  SystemRequestResolution,
  TextFileSaveRequest,
  UiDiagnosticReport,
  UpdaterStatus,
  UploadFileRequest,
  UserContentTabContent,
  WorkspaceContentTab,
} from './types';

/** What the service answers and this application only passes on. */
export type ServiceRecord = Record<string, unknown>;

/**
 * Each key is a channel, and its signature gives the arguments and the bare result of the answer.
 * Results are written without a promise because `Asked` adds it: `'config:getBackendUrl': () =>
 * string` reaches the page as `() => Promise<string>`. A signature that returned a promise itself
 * would give the page a promise of a promise. An entry here does not yet make a member: the page
 * finds a channel through `bridgeMembers` or `OwnMembers`, as with 'receipt:sharePdf', which only
 * the latter names. A renamed key breaks the `request` calls that still use the old name at
 * compile time.
 */
export interface BridgeRequests {
  'config:getBackendUrl': () => string;
  'config:getAppVersion': () => string;
  'config:getClientId': () => string;
  'config:getBundledCliPath': () => string | null;
  'system:getMachineId': () => string;
  'system:getMachineName': () => string;
  'system:getHomePath': () => string;
  'diagnostics:report': (report: UiDiagnosticReport) => void;
  'analytics:send': (request: ProductAnalyticsSendRequest) => boolean;
  'analytics:cancel': (requestId: string) => void;
  'generate-session-title': (userInput: string) => string;
  'get-recent-cwds': (limit?: number) => string[];
  'select-directory': (defaultPath?: string) => string | null;
  'open-external': (pathOrUrl: string) => void;

  /** The signed-in user's drafts as names and JSON texts, the one that was changed last at the end. */
  'drafts:read': () => [string, string][];
  /** Null forgets one. */
  'drafts:keep': (name: string, value: string | null) => void;

  'api:fetch': (request: ApiFetchRequest) => ApiFetchResponse;
  'api:uploadFile': (request: UploadFileRequest) => unknown;
  'file:saveText': (request: TextFileSaveRequest) => { saved: boolean; path?: string };
  'receipt:savePdf': (request: ReceiptDocumentRequest) => { completed: boolean; supported: boolean; path?: string };
  'receipt:sharePdf': (request: ReceiptDocumentRequest) => { completed: boolean; supported: boolean };
  'attachment:downloadAndOpen': (request: AttachmentDownloadRequest) => { path: string };
  'attachment:getPreview': (request: AttachmentPreviewRequest) => AttachmentPreview;
  'picture:fetchPublic': (url: string) => AttachmentPreview;

  'auth:getToken': () => string | null;
  'auth:getAuthHeader': () => { Authorization: string };
  'auth:getUsername': () => string | null;
  'auth:getRefreshToken': () => string | null;
  'auth:setSession': (accessToken: string, refreshToken: string) => void;
  'auth:getPendingAuthCallback': () => AuthCallbackPayload | null;
  'auth:clearPendingAuthCallback': (id?: string) => void;
  'auth:acknowledgeSecureStorageWelcome': () => { userId: string | null };
  'auth:clearSession': () => void;
  'auth:openLogin': () => void;
  'auth:openProviderLogin': (provider: 'google' | 'apple') => void;
  'auth:passwordSignIn': (email: string, password: string) => FirstPartyAuthResult;
  'auth:passwordSignUp': (email: string, password: string) => FirstPartyAuthResult;
  'auth:continueWithPassword': (email: string, password: string) => FirstPartyAuthResult;
  'auth:sendEmailCode': (email: string) => FirstPartyAuthResult;
  'auth:verifyEmailCode': (email: string, token: string, password?: string) => FirstPartyAuthResult;
  'auth:verifyEmailCodeForPasswordReset': (email: string, token: string) => FirstPartyAuthResult;
  'auth:requestPasswordReset': (email: string) => FirstPartyAuthResult;
  'auth:verifyPasswordResetCode': (email: string, token: string) => FirstPartyAuthResult;
  'auth:completePasswordReset': (password: string) => FirstPartyAuthResult;
  'auth:cancelPasswordReset': () => void;
  'session-link:getPending': () => SessionOpenPayload | null;
  'session-link:resolve': (threadId: string) => StoredSession | null;
  'session-link:clearPending': (id?: string) => void;
  'billing:getReturnUrl': () => string;

  'bridge:control': (request: BackgroundBridgeControlRequest) => BackgroundBridgeStatus;
  'bridge:issue': () => BackgroundBridgeIssue | null;
  'whatsapp:startBridge': (accountId: string) => void;
  'whatsapp:stopBridge': (accountId: string) => void;
  'whatsapp:getStatus': (accountId: string) => ChannelBridgeStatus;
  'wechat:startBridge': (accountId: string) => void;
  'wechat:stopBridge': (accountId: string) => void;
  'wechat:getStatus': (accountId: string) => ChannelBridgeStatus;

  'a2a:getListCache': () => A2AListSnapshot | null;
  'a2a:setListCache': (snapshot: A2AListSnapshot) => void;
  'a2a:clearListCache': () => void;
  'a2a:showMessageContextMenu': (request: A2AMessageContextMenuRequest) => void;
  'contacts:list': () => Contact[];

  'workspace:listFiles': (workspaceId: string, path: string) => ServiceRecord;
  'workspace:getContentTab': (workspaceId: string, tab: string) => WorkspaceContentTab;
  'workspace:readFile': (workspaceId: string, filePath: string) => ServiceRecord;
  'session:getPanelContent': (
    threadId: string,
    agentSlug: string,
    workspaceId: string,
    tab: string,
  ) => SessionPanelContent | undefined;
  'settings:getUserContentTab': (tab: string) => UserContentTabContent | undefined;

  'settings:getAll': () => LlmSettingsView;
  'settings:saveProvider': (config: ProviderConfig, apiKey?: string) => void;
  'settings:removeProvider': (providerId: string) => void;
  'settings:setActiveProvider': (providerId: string) => void;
  'settings:setRoleOverride': (role: string, assignment: RoleAssignment) => void;
  'settings:clearRoleOverride': (role: string) => void;
  'settings:testConnection': (providerId: string) => ConnectionTestResult;
  'settings:testConnectionWithOptions': (providerId: string, options: ConnectionTestOptions) => ConnectionTestResult;
  'settings:syncFromBackend': () => void;
  'settings:getUserConfig': () => ServiceRecord;
  'settings:updateUserConfig': (patch?: ServiceRecord) => ServiceRecord;
  'settings:getMcpConfig': (source: string, options?: McpConfigOptions) => ServiceRecord;
  'settings:putMcpConfig': (source: string, config: ServiceRecord, options?: McpConfigOptions) => ServiceRecord;
  'settings:getEffectiveMcpConfig': (threadId: string) => ServiceRecord;
  'settings:probeMcpServerMetadata': (request: ServiceRecord) => ServiceRecord;

  'agents:getAll': () => AgentRecord[];
  'agents:create': (
    slug: string,
    card: AgentCard,
    config: AgentConfig,
    project?: AgentProject,
    soulMd?: string,
    identityMd?: string,
  ) => AgentRecord;
  'agents:update': (
    slug: string,
    card: AgentCard,
    config: AgentConfig,
    updatedAt?: string,
    newSlug?: string,
    project?: AgentProject,
    soulMd?: string,
    identityMd?: string,
  ) => AgentRecord;
  'agents:updateConfig': (slug: string, config: AgentConfig, updatedAt?: string) => AgentRecord;
  'agents:delete': (slug: string) => { deletedThreadIds: string[] };
  'agents:syncToServer': () => { created: number; updated: number; errors: string[] };
  'agents:pullFromServer': () => { downloaded: number; errors: string[] };
  'agents:openFolder': () => void;
  'agents:defaultWorkspacePath': (slug: string) => string;
  'agents:loadFull': (slug: string) => AgentFullData;
  'agents:getEditorTabContent': (slug: string, tab: string) => AgentEditorTabContent | undefined;
  'agents:saveChannelConfig': (slug: string, channel: string, accountId: string, config: ChannelConfigUpdate) => void;
  'agents:logoutChannel': (slug: string, channel: string, accountId: string) => void;
  'agents:toggleChannel': (slug: string, channel: string, accountId: string, enabled: boolean) => void;
  'agents:deleteChannelConfig': (slug: string, channel: string, accountId: string) => void;
  'agents:listFiles': (slug: string, path?: string) => AgentFileListing;
  'agents:readFile': (slug: string, relPath: string) => string;
  'agents:fetchScheduleRunsAll': (slug: string, limit?: number) => ScheduleRun[];
  'agents:fetchScheduleRuns': (slug: string, taskId: string, limit?: number) => ScheduleRun[];
  'agents:ensureDedicatedThread': (slug: string) => string | null;

  'pty:create': (threadId: string, workspace: string, cwd: string) => ServiceRecord;
  'pty:write': (threadId: string, ptyId: string, data: string) => void;
  'pty:resize': (threadId: string, ptyId: string, cols: number, rows: number) => void;
  'pty:destroy': (threadId: string, ptyId: string) => void;

  'updater:check': () => void;
  'updater:download': () => void;
  'updater:install': () => void;
  'updater:get-status': () => UpdaterStatus;
}

/**
 * The value type of a channel also decides the shape of its listener. Plain `undefined` means that
 * there is nothing to hand over, so the callback takes no parameter, as for 'auth-expired'. `null`
 * is a payload like any other: a listener of 'bridge:issue' is called with an issue or with null
 * and has to handle both. 'server-event' carries text and not an object, which is why it has no
 * entry in `bridgeMembers` and reaches the page through `onServerEvent`.
 */
export interface BridgePushes {
  /** JSON text of one `ServerEvent`. */
  'server-event': string;
  'auth-callback': AuthCallbackPayload;
  'auth-expired': undefined;
  'auth-session-updated': undefined;
  'session-open': SessionOpenPayload;
  'billing-return': BillingReturnPayload;
  'pending-conversation': ServiceRecord;
  'connection-event': ConnectionEvent;
  'local-agent-connection-requested': PendingSystemRequest;
  'local-agent-connection-resolved': SystemRequestResolution;
  'wallet-user-action-requested': PendingSystemRequest;
  'wallet-user-action-resolved': SystemRequestResolution;
  'user-event-stream-connected': undefined;
  'marketplace-changed': undefined;
  'bridge:issue': BackgroundBridgeIssue | null;
  'wechat:qr': ChannelBridgeQrEvent;
  'wechat:status': ChannelBridgeStatusEvent;
  'whatsapp:qr': ChannelBridgeQrEvent;
  'whatsapp:status': ChannelBridgeStatusEvent;
  'updater:status': UpdaterStatus;
  'a2a:message-context-menu-reply': { messageId: string };
}

/**
 * Taken from the keys, so a channel added to `BridgeRequests` can be used in `request` without a
 * second list to keep in step. 'client-event' is not among them, as it has no answer.
 */
export type RequestChannel = keyof BridgeRequests;
/**
 * 'bridge:issue' is a name in both unions, once to ask for the current issue and once to be told
 * of a new value. The name alone therefore does not say which way a message goes; `kind` has to go
 * with it.
 */
export type PushChannel = keyof BridgePushes;

/** The one channel that carries client events and answers nothing. */
export const CLIENT_EVENT_CHANNEL = 'client-event';

/**
 * A description in plain data, without a function, of a member that asks and waits. The type
 * parameter keeps the exact channel name, from which `MemberOf` looks up arguments and result.
 * Without a type argument it stands for a member of any request channel.
 */
export interface RequestMember<Channel extends RequestChannel = RequestChannel> {
  /**
   * Needed beside the channel name: with 'bridge:issue' in both directions, only this literal
   * keeps a request and a push from having the same shape.
   */
  kind: 'request';
  /**
   * Has to stay the single literal. Widened to all of `RequestChannel`, it would make the lookup
   * in `BridgeRequests` give a union of every signature, and the page's member would lose its own
   * arguments and result.
   */
  channel: Channel;
}

/**
 * The counterpart for channels on which the back end speaks first. On the page it becomes a
 * function that takes a callback and gives back an `Unsubscribe`, not one that returns a promise.
 */
export interface PushMember<Channel extends PushChannel = PushChannel> {
  /**
   * Differs from the `kind` of a request, so the first test in `MemberOf` fails for a push and the
   * second one applies.
   */
  kind: 'push';
  /**
   * Looked up in `BridgePushes`, where the payload type found under this name settles whether the
   * callback takes a parameter.
   */
  channel: Channel;
}

/**
 * Sends nothing when it is called; it only builds the description. Being generic, it infers the
 * literal name from its argument: `request('pty:write')` is a `RequestMember<'pty:write'>`. The
 * `as const` on `bridgeMembers` does not reach into the result of a call, so a parameter typed
 * simply as `RequestChannel` would lose the name. A name that is no request channel does not
 * compile.
 */
const request = <Channel extends RequestChannel>(channel: Channel): RequestMember<Channel> => ({
  kind: 'request',
  channel,
});
/**
 * Keeps the literal name in the same way, but accepts push channels only. `push('updater:status')`
 * compiles, while `push('updater:get-status')` does not, because that name is a request. Mixing up
 * the two helpers is thus caught for every name except 'bridge:issue', which both accept.
 */
const push = <Channel extends PushChannel>(channel: Channel): PushMember<Channel> => ({ kind: 'push', channel });

/** Every member that only forwards. The few that do more are written in the bridge script. */
export const bridgeMembers = {
  reportDiagnostic: request('diagnostics:report'),
  backgroundBridge: request('bridge:control'),
  getBackgroundBridgeIssue: request('bridge:issue'),
  onBackgroundBridgeIssue: push('bridge:issue'),
  generateSessionTitle: request('generate-session-title'),
  getRecentCwds: request('get-recent-cwds'),
  selectDirectory: request('select-directory'),
  openExternal: request('open-external'),
  downloadAndOpenAttachment: request('attachment:downloadAndOpen'),
  getAttachmentPreview: request('attachment:getPreview'),
  fetchPublicPicture: request('picture:fetchPublic'),
  saveTextFile: request('file:saveText'),
  saveReceiptPdf: request('receipt:savePdf'),
  getMachineId: request('system:getMachineId'),
  getMachineName: request('system:getMachineName'),
  getHomePath: request('system:getHomePath'),
  getBackendUrl: request('config:getBackendUrl'),
  getAppVersion: request('config:getAppVersion'),
  getClientId: request('config:getClientId'),
  getBundledCliPath: request('config:getBundledCliPath'),
  onPendingConversation: push('pending-conversation'),
  onConnectionEvent: push('connection-event'),
  onLocalAgentConnectionRequested: push('local-agent-connection-requested'),
  onLocalAgentConnectionResolved: push('local-agent-connection-resolved'),
  onWalletUserActionRequested: push('wallet-user-action-requested'),
  onWalletUserActionResolved: push('wallet-user-action-resolved'),
  onUserEventStreamConnected: push('user-event-stream-connected'),
  onMarketplaceChanged: push('marketplace-changed'),
  productAnalytics: { send: request('analytics:send'), cancel: request('analytics:cancel') },
  drafts: { read: request('drafts:read'), keep: request('drafts:keep') },
  api: { fetch: request('api:fetch'), uploadFile: request('api:uploadFile') },
  a2a: {
    getListCache: request('a2a:getListCache'),
    setListCache: request('a2a:setListCache'),
    clearListCache: request('a2a:clearListCache'),
    showMessageContextMenu: request('a2a:showMessageContextMenu'),
    onMessageContextMenuReply: push('a2a:message-context-menu-reply'),
  },
  workspace: {
    listFiles: request('workspace:listFiles'),
    getContentTab: request('workspace:getContentTab'),
    readFile: request('workspace:readFile'),
  },
  session: { getPanelContent: request('session:getPanelContent') },
  auth: {
    getToken: request('auth:getToken'),
    getAuthHeader: request('auth:getAuthHeader'),
    getUsername: request('auth:getUsername'),
    getPendingAuthCallback: request('auth:getPendingAuthCallback'),
    clearPendingAuthCallback: request('auth:clearPendingAuthCallback'),
    setSession: request('auth:setSession'),
    acknowledgeSecureStorageWelcome: request('auth:acknowledgeSecureStorageWelcome'),
    getRefreshToken: request('auth:getRefreshToken'),
    clearSession: request('auth:clearSession'),
    openLogin: request('auth:openLogin'),
    openProviderLogin: request('auth:openProviderLogin'),
    passwordSignIn: request('auth:passwordSignIn'),
    passwordSignUp: request('auth:passwordSignUp'),
    continueWithPassword: request('auth:continueWithPassword'),
    sendEmailCode: request('auth:sendEmailCode'),
    verifyEmailCode: request('auth:verifyEmailCode'),
    verifyEmailCodeForPasswordReset: request('auth:verifyEmailCodeForPasswordReset'),
    requestPasswordReset: request('auth:requestPasswordReset'),
    verifyPasswordResetCode: request('auth:verifyPasswordResetCode'),
    completePasswordReset: request('auth:completePasswordReset'),
    cancelPasswordReset: request('auth:cancelPasswordReset'),
    onAuthCallback: push('auth-callback'),
    onAuthExpired: push('auth-expired'),
    onSessionUpdated: push('auth-session-updated'),
  },
  sessionLink: {
    getPending: request('session-link:getPending'),
    resolve: request('session-link:resolve'),
    clearPending: request('session-link:clearPending'),
    onOpen: push('session-open'),
  },
  billing: { getReturnUrl: request('billing:getReturnUrl'), onReturn: push('billing-return') },
  settings: {
    getAll: request('settings:getAll'),
    saveProvider: request('settings:saveProvider'),
    removeProvider: request('settings:removeProvider'),
    setActiveProvider: request('settings:setActiveProvider'),
    setRoleOverride: request('settings:setRoleOverride'),
    clearRoleOverride: request('settings:clearRoleOverride'),
    syncFromBackend: request('settings:syncFromBackend'),
    getUserConfig: request('settings:getUserConfig'),
    updateUserConfig: request('settings:updateUserConfig'),
    getMcpConfig: request('settings:getMcpConfig'),
    putMcpConfig: request('settings:putMcpConfig'),
    getEffectiveMcpConfig: request('settings:getEffectiveMcpConfig'),
    probeMcpServerMetadata: request('settings:probeMcpServerMetadata'),
    getUserContentTab: request('settings:getUserContentTab'),
  },
  agents: {
    getAll: request('agents:getAll'),
    create: request('agents:create'),
    update: request('agents:update'),
    updateConfig: request('agents:updateConfig'),
    delete: request('agents:delete'),
    syncToServer: request('agents:syncToServer'),
    pullFromServer: request('agents:pullFromServer'),
    openFolder: request('agents:openFolder'),
    defaultWorkspacePath: request('agents:defaultWorkspacePath'),
    loadFull: request('agents:loadFull'),
    getEditorTabContent: request('agents:getEditorTabContent'),
    saveChannelConfig: request('agents:saveChannelConfig'),
    logoutChannel: request('agents:logoutChannel'),
    toggleChannel: request('agents:toggleChannel'),
    deleteChannelConfig: request('agents:deleteChannelConfig'),
    readFile: request('agents:readFile'),
    fetchScheduleRunsAll: request('agents:fetchScheduleRunsAll'),
    fetchScheduleRuns: request('agents:fetchScheduleRuns'),
    ensureDedicatedThread: request('agents:ensureDedicatedThread'),
  },
  contacts: { list: request('contacts:list') },
  whatsapp: {
    startBridge: request('whatsapp:startBridge'),
    stopBridge: request('whatsapp:stopBridge'),
    getStatus: request('whatsapp:getStatus'),
    onQr: push('whatsapp:qr'),
    onStatus: push('whatsapp:status'),
  },
  wechat: {
    startBridge: request('wechat:startBridge'),
    stopBridge: request('wechat:stopBridge'),
    getStatus: request('wechat:getStatus'),
    onQr: push('wechat:qr'),
    onStatus: push('wechat:status'),
  },
  updater: {
    check: request('updater:check'),
    download: request('updater:download'),
    install: request('updater:install'),
    getStatus: request('updater:get-status'),
    onStatus: push('updater:status'),
  },
  pty: {
    create: request('pty:create'),
    write: request('pty:write'),
    resize: request('pty:resize'),
    destroy: request('pty:destroy'),
  },
} as const;

/**
 * What the page gets back when it starts to listen, from the push members as well as from
 * `onServerEvent`. The types of the bridge offer no other way to end a subscription, so whoever
 * listens for a limited time has to keep this function and call it.
 */
export type Unsubscribe = () => void;

/**
 * Turns a signature of `BridgeRequests` into what the page calls. Optional parameters stay
 * optional: 'get-recent-cwds' becomes `(limit?: number) => Promise<string[]>`. A `void` result
 * becomes `Promise<void>`, so the page can still wait for the end. The bound uses `never[]`
 * because parameters are compared in reverse: with `unknown[]`, a signature that asks for a
 * `string` would not be accepted.
 */
type Asked<Call extends (...args: never[]) => unknown> = (...args: Parameters<Call>) => Promise<ReturnType<Call>>;
/**
 * Asks whether `undefined` fits the payload, not whether the payload is `undefined`.
 * 'auth-expired' gives `() => void`, and `BackgroundBridgeIssue | null` keeps its parameter, since
 * null is not undefined under strict null checks. A payload that is only sometimes absent, such as
 * `string | undefined`, would lose the parameter altogether, and so would `unknown`; use null for
 * "nothing at present".
 */
type Listener<Payload> = undefined extends Payload ? () => void : (payload: Payload) => void;
/**
 * Walks the tree of `bridgeMembers`. A request entry becomes a function that returns a promise, a
 * push entry one that takes a listener, and anything else counts as a group whose entries are
 * treated the same way. So `updater.getStatus` becomes `() => Promise<UpdaterStatus>`, and
 * `updater.onStatus` takes a callback for an `UpdaterStatus`. An object that matches neither
 * member type raises no error here: it is taken for a group, and its `kind` and `channel` would
 * turn up as names on the page.
 */
type MemberOf<Entry> =
  Entry extends RequestMember<infer Channel>
    ? Asked<BridgeRequests[Channel]>
    : Entry extends PushMember<infer Channel>
      ? (callback: Listener<BridgePushes[Channel]>) => Unsubscribe
      : { [Name in keyof Entry]: MemberOf<Entry[Name]> };

/**
 * Members that have no entry in `bridgeMembers`, so a script that only walks that table does not
 * produce them. `settings` and `agents` name just what is added to the groups of the same name
 * there; the rest of each group still comes from the table.
 */
interface OwnMembers {
  /** The operating system as the page knows it: "darwin", "win32" or the system's own name. */
  platform: string;
  /**
   * Returns `void` and not a promise: the page learns neither that the event has arrived nor that
   * it failed. `request` could not describe it, since `CLIENT_EVENT_CHANNEL` is no key of
   * `BridgeRequests`.
   */
  sendClientEvent: (event: ClientEvent) => void;
  /**
   * The callback gets a `ServerEvent`, while the channel 'server-event' carries its JSON text. A
   * `push` entry would hand the listener that string, so the text has to be parsed on the way.
   */
  onServerEvent: (callback: (event: ServerEvent) => void) => Unsubscribe;
  /** Present on macOS only. */
  shareReceiptPdf?: Asked<BridgeRequests['receipt:sharePdf']>;
  /**
   * Two channels test a connection, one with the id alone and one that requires options, and an
   * entry of `bridgeMembers` can name only one channel. This one member covers both cases with an
   * optional second argument.
   */
  settings: { testConnection: (id: string, options?: ConnectionTestOptions) => Promise<ConnectionTestResult> };
  /**
   * Typed from its channel like a forwarded member, with `path` optional, yet absent from the
   * `agents` group of `bridgeMembers`. Without this line the page's type would not have it,
   * although the channel exists.
   */
  agents: { listFiles: Asked<BridgeRequests['agents:listFiles']> };
}

/** The object `desktopBridge` on the page's global scope. */
export type DesktopBridge = {
  /**
   * The intersection merges groups that occur on both sides: `settings` has `getAll` from the
   * table and `testConnection` from `OwnMembers`, and an object has to provide both to fit.
   * `-readonly` lifts the `as const` from the top level only, so `bridge.auth` can be assigned
   * while `bridge.auth.getToken` stays read-only. Since the type is computed from the table, a new
   * entry there appears on the page's object without a change here.
   */
  -readonly [Name in keyof typeof bridgeMembers]: MemberOf<(typeof bridgeMembers)[Name]>;
} & OwnMembers;
