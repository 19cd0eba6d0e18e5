/** The panel's answers come in any order, and an agent's work goes on beside the user's. */
import { afterAll, beforeEach, describe, expect, test, vi } from 'vitest';
import type { LocalAgentEvent } from '../../../shared/types';
import { overrideBridge } from '../../services/desktop-bridge';
import { resetUserData } from '../user-reset';
import { fileKey, usePanelStore } from '.';

/** Requests that the test answers, in the order in which they were made. */
let asked: { path: string; answer: (content: string) => void; fail: (text: string) => void }[] = [];
/**
 * Puts promises that stay open until a test settles them in place of the real calls. Requests for
 * files and for folders go into the same list, so an index into `asked` counts both.
 */
const undo = overrideBridge({
  api: {
    fetch: ({ path }) =>
      new Promise((resolve) => {
        const reply = (status: number, body: unknown) =>
          resolve({
            status,
            statusText: '',
            headers: { 'content-type': 'application/json' },
            body: JSON.stringify(body),
          });
        asked.push({
          path,
          // Reads and writes get the same kind of reply, so `answer('')` also serves to confirm a
          // write.
          answer: (content) => reply(200, { content, encoding: 'utf8', mimeType: 'text/plain', absolutePath: '/x' }),
          fail: (detail) => reply(400, { detail }),
        });
      }),
  },
  agents: {
    // The top folder goes by `.`, which is also the key under which its error is expected further
    // down.
    listFiles: (_slug, folder = '.') =>
      new Promise((resolve, reject) => {
        asked.push({
          path: folder,
          // The listing holds a single folder, named by what the test passes to `answer`.
          answer: (name) => resolve({ root: '/home', path: folder, files: [{ name, type: 'dir' }] }),
          fail: (text) => reject(new Error(text)),
        });
      }),
  },
});
afterAll(undo);

const panel = () => usePanelStore.getState();
// The store outlives each test, so it is emptied here. A fresh list makes `asked[0]` the first
// request of the test at hand.
beforeEach(() => {
  asked = [];
  resetUserData();
});

/**
 * The id is the same whatever the path, so a test can put another file behind the same tab.
 */
const tab = (path: string) => ({ id: 'f', label: path, type: 'file' as const, path });

describe('a file', () => {
  test('shows the newest read, and none that belongs to another session', async () => {
    panel().setLLMTabs({ tabs: [tab('a.md')] });
    // Two reads of one tab are open at once. The second is answered first, so the older answer
    // comes last and must not win.
    const reads = [panel().refreshFileTab('f', 'w', 'A'), panel().refreshFileTab('f', 'w', 'A')];
    asked[1]!.answer('new');
    asked[0]!.answer('old');
    await Promise.all(reads);
    expect(panel().fileTabContent.f).toMatchObject({ content: 'new', loading: false });

    // While a tab is read again, the content it had stays in view.
    const late = panel().refreshFileTab('f', 'w', 'A');
    expect(panel().fileTabContent.f?.content).toBe('new');
    // The change of session brings a new tab with the old id, so the id alone can't tell that the
    // late answer belongs to another file.
    panel().clearPanelJson();
    panel().setLLMTabs({ tabs: [tab('b.md')] });
    asked[2]!.answer('of A');
    await late;
    // `toEqual` rather than `toMatchObject`, so that any content left by the late answer would
    // fail the test.
    expect(panel().fileTabContent.f).toEqual({ loading: true });
  });

  test('that is being edited keeps the text through refreshes and pushes until it is saved', async () => {
    const opened = panel().openFile('/w/a.md', 'w', 'A');
    asked[0]!.answer('old');
    await opened;
    const key = fileKey('/w/a.md', 'w', 'A');
    // Beginning an edit reads the file once more, so the edit starts from what it holds now and
    // not from the `old` that was shown.
    const begun = panel().beginFileEdit('/w/a.md', 'w', 'A');
    asked[1]!.answer('changed by the agent');
    await begun;
    const from = 'changed by the agent';
    expect(panel().fileEdits).toMatchObject({ [key]: { text: from, from } });

    panel().setFileEdit(key, 'mine');
    // The refresh changes what the tab shows, while the edit keeps both its text and its `from`.
    const refreshed = panel().refreshAdHocFile(key);
    asked[2]!.answer('changed again');
    await refreshed;
    panel().setLLMTabs({ tabs: [tab('b.md')] });
    panel().clearPanelJson();
    expect(panel()).toMatchObject({ activeTabId: '__files__', fileEdits: { [key]: { text: 'mine', from } } });

    // Starts a save with an empty list, so that request 0 is the look at the file and request 1
    // the write. `found` is what the file holds at that moment.
    const save = (found: string, write: (request: (typeof asked)[number]) => void) => {
      asked = [];
      const saved = panel().saveAdHocFile(key, 'w', 'A', 'mine');
      asked[0]!.answer(found);
      // The write is only asked for after the first answer has been worked through, hence the
      // wait. A save that is refused never writes, so the wait for it ends in a rejection, which
      // is swallowed.
      void vi.waitUntil(() => asked[1]).then(write, () => undefined);
      return saved;
    };
    // The refresh has already shown `changed again`, so the save goes on to write. The write
    // fails, and the edit must survive that.
    await expect(save('changed again', ({ fail }) => fail('Read-only'))).rejects.toThrow('Read-only');
    // What somebody else has written since is shown first; the user saves over it only then.
    await expect(save('of another computer', () => undefined)).rejects.toThrow('Somebody else has changed the file.');
    // Only the look at the file was asked for: nothing was written over the other person's text.
    expect(asked).toHaveLength(1);
    expect(panel()).toMatchObject({
      fileEdits: { [key]: { text: 'mine', from } },
      adHocFileTabs: [{ content: 'of another computer' }],
    });
    // The same content as in the refused save, but by now the tab has shown it, so it counts as
    // known and the write goes ahead.
    await save('of another computer', ({ answer }) => answer(''));
    expect(panel().fileEdits).toEqual({});
    expect(panel().adHocFileTabs[0]?.content).toBe('mine');
  });

  test("of an agent's tab stays in view while it is edited, whatever the agent shows next", async () => {
    panel().setLLMTabs({ tabs: [tab('a.md')] });
    const begun = panel().beginFileEdit('a.md', undefined, 'A');
    asked[0]!.answer('old');
    await begun;
    panel().setLLMTabs({ tabs: [{ ...tab('b.md'), id: 'g' }] });
    // `f` is in view and being edited, so the offered tab doesn't take its place.
    panel().offerTab('g');
    // The last push named only `g`; `f` stays behind it, still with its own path, because of the
    // edit.
    expect(panel()).toMatchObject({ activeTabId: 'f', jsonTabs: [{ id: 'g' }, { id: 'f', path: 'a.md' }] });
    panel().endFileEdit(fileKey('a.md', undefined, 'A'));
    // With the edit ended, a push replaces the tabs again, even one that reuses the id `f` for
    // another file.
    panel().setLLMTabs({ tabs: [tab('b.md')] });
    expect(panel().jsonTabs).toEqual([tab('b.md')]);
  });

  test('is read again when it is opened again, and the eleventh takes the place of the first', async () => {
    const opened = [...Array(11)].map((_, index) => panel().openFile(`/${index}`, 'w', 'A'));
    // `/10` is opened twice: that makes a twelfth request but no second tab.
    opened.push(panel().openFile('/10', 'w', 'A'));
    expect(asked).toHaveLength(12);
    for (const { answer } of asked) answer('x');
    await Promise.all(opened);
    // Eleven files were opened and ten tabs remain. `/0`, the first, has gone.
    expect(panel().adHocFileTabs.map(({ title }) => title)).toEqual([
      '1',
      '2',
      '3',
      '4',
      '5',
      '6',
      '7',
      '8',
      '9',
      '10',
    ]);
  });
});

test('only web pages open as pages', () => {
  // Keeps the expected warnings out of the test's output and lets them be counted.
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // A script, a file on this machine and a text that is no address at all: each is refused with
  // one warning, and the panel stays closed.
  for (const address of ['javascript:alert(1)', 'file:///etc/passwd', 'nothing']) panel().openUrl(address);
  expect(panel()).toMatchObject({ adHocFileTabs: [], isOpen: false });
  expect(warn).toHaveBeenCalledTimes(3);
  warn.mockRestore();
});

test("an agent's folder is listed once, says why it can't be, and a late listing of another agent is dropped", async () => {
  const first = panel().fetchAgentTree('scout');
  // The first listing is still open, so this call must not ask again.
  void panel().fetchAgentTree('scout');
  expect(asked).toHaveLength(1);
  panel().clearAgentFiles();
  const second = panel().fetchAgentTree('other');
  // Scout's listing comes after the files were cleared, so it must not show up as the tree of the
  // other agent.
  asked[0]!.answer('of scout');
  asked[1]!.fail('Directory not found');
  await Promise.all([first, second]);
  expect(panel()).toMatchObject({ agentFileTree: null, agentDirErrors: { '.': 'Directory not found' } });

  // A failed listing doesn't block the next try, and success takes the error away, as the end of
  // the test checks.
  const again = panel().fetchAgentTree('other');
  asked[2]!.answer('src');
  await again;
  const folder = panel().fetchAgentTree('other', 'src');
  // Checked before the answer: the folder is marked as loading at once, in its place in the tree.
  expect(panel().agentFileTree).toMatchObject([{ name: 'src', childrenLoading: true }]);
  asked[3]!.answer('lib');
  await folder;
  expect(panel()).toMatchObject({
    agentFileTree: [{ name: 'src', childrenLoading: false, children: [{ name: 'lib', type: 'dir' }] }],
    agentDirErrors: {},
  });
});

describe('a coding agent', () => {
  // `more` is spread last, so it can add an event id or a workspace. Without an event id, each
  // call counts as a new event.
  const event = (type: string, fields: Record<string, unknown> = {}, more: Partial<LocalAgentEvent> = {}) =>
    panel().handleLocalAgentEvent({ sessionId: 'A', localSessionId: 'l', event: { type, ...fields }, ...more });
  const agent = () => panel().localAgentSessions['A:l'];
  const modes = { currentModeId: 'ask', availableModes: [{ id: 'ask' }, { id: 'code' }] };

  // In this table `+` marks a resumed start and `!` an exit with an error.
  test.each([
    [['started'], 'running'],
    [['started', 'completed', 'started+'], 'completed'],
    [['started', 'started+'], 'running'],
    [['process_exit'], 'completed'],
    [['process_exit!'], 'failed'],
    [['cancelled', 'anything'], 'cancelled'],
  ])('after %j is %s', (types, expected) => {
    for (const type of types) {
      // Takes the one sign off the name: `started+` becomes `started` with `resumed` true. The
      // underscore in `process_exit` is a word character and stays.
      event(type.replace(/\W/, ''), { resumed: type.endsWith('+'), error: type.endsWith('!') ? 'x' : undefined });
    }
    expect(agent()?.status).toBe(expected);
  });

  test('keeps its workspace, its modes and the answers given', () => {
    event('started', { modes }, { workspace: 'w', eventId: 'e1' });
    // The same event id again, now without a workspace: it is dropped as a repeat.
    event('started', { modes }, { eventId: 'e1' });
    // The empty option has no id, so only one option is expected below.
    event('permission_request', { permission_id: 'p', options: [{ optionId: 'allow_once', name: 'Yes' }, {}] });
    event('permission_resolved', { permission_id: 'p', option_id: 'allow_once' });
    event('mode_changed', { mode_id: 'code' });
    expect(agent()).toMatchObject({
      workspace: 'w',
      modes: { currentModeId: 'code' },
      permissions: { p: { selectedOptionId: 'allow_once', options: [{ label: 'Yes', isAllow: true }] } },
    });
    // Five events were sent, one of them a repeat.
    expect(agent()?.events).toHaveLength(4);
  });

  test('is written to in peace while other agents put tabs into the panel', () => {
    event('started');
    panel().offerTab('__local_agents__');
    panel().setFollowUp('A', 'l', 'And then');
    panel().setLLMTabs({ tabs: [tab('b.md')] });
    // Would remove the session, but a follow-up is being written, so it stays and is only marked
    // as cancelled.
    event('stopped');
    panel().offerTab('f');
    expect(panel()).toMatchObject({ activeTabId: '__local_agents__', followUps: { 'A:l': 'And then' } });
    expect(agent()?.status).toBe('cancelled');
    // Closing the session drops its follow-up as well, and from then on a push may bring its own
    // tab into view.
    panel().removeLocalAgentSession('A', 'l');
    panel().setLLMTabs({ tabs: [tab('b.md')] });
    expect(panel()).toMatchObject({ activeTabId: 'f', followUps: {} });
  });

  test('takes in the end of its history, between what is older and what came since', () => {
    // Snapshot entries are dated before this time, so the live events below sort behind them.
    const requestStartedAt = Date.now() - 1;
    // The four events have the same content, so only their ids tell them apart.
    for (const eventId of ['e1', 'e2', 'e3', 'e4']) event('session_update', { word: 'the' }, { eventId });
    event('completed', {}, { eventId: 'e5' });
    panel().hydrateLocalAgentSession({
      status: 'running',
      sessionId: 'A',
      localSessionId: 'l',
      requestStartedAt,
      existingEventIdsAtRequestStart: ['e1', 'e2', 'e3'],
      events: [{ id: 'e2', event: { type: 'session_update', word: 'the' } }, { id: 's2' }, { event: { type: 'x' } }],
    });
    // e1 is older than the snapshot's first entry and stays. e3 was known at the request but isn't
    // in the snapshot, so it goes. `s2` holds no event and is skipped, which gives the unnamed
    // entry index 1. e4 and e5 came since.
    expect(agent()?.events.map(({ id }) => id)).toEqual(['e1', 'e2', 'snapshot:l:1', 'e4', 'e5']);
    // The snapshot says `running`, but e5 came after it and is run on top of that.
    expect(agent()?.status).toBe('completed');
  });

  test('has nothing twice when much has happened since its history was asked for', () => {
    for (const eventId of ['e1', 'e2', 'e3', 'e4']) event('session_update', { eventId }, { eventId });
    panel().hydrateLocalAgentSession({
      sessionId: 'A',
      localSessionId: 'l',
      requestStartedAt: Date.now() - 1,
      existingEventIdsAtRequestStart: ['e1'],
      events: ['e4', 'e5'].map((eventId) => ({ id: eventId, event: { type: 'session_update', eventId } })),
    });
    // The lists first meet at e4, so e1 to e3 are kept as older history, although only e1 was
    // known at the request. e4 is in both and appears once, and e5 comes from the snapshot.
    expect(agent()?.events.map(({ id }) => id)).toEqual(['e1', 'e2', 'e3', 'e4', 'e5']);
  });

  test('ends as it did although its history ran ahead of what it tells', () => {
    const tell = (eventId: string) => event(eventId === 'e5' ? 'completed' : 'session_update', {}, { eventId });
    tell('e1');
    // Each view of the agent asks for its history.
    for (const existingEventIdsAtRequestStart of [['e1'], ['e1', 'e4', 'e5']]) {
      panel().hydrateLocalAgentSession({
        sessionId: 'A',
        localSessionId: 'l',
        status: 'completed',
        requestStartedAt: Date.now(),
        existingEventIdsAtRequestStart,
        events: [
          { id: 'e4', event: { type: 'session_update' } },
          { id: 'e5', event: { type: 'completed' } },
        ],
      });
    }
    // Once live events have caught up, those that are told again change nothing.
    for (const eventId of ['e2', 'e3', 'e4', 'e5', 'e3', 'e4']) tell(eventId);
    // Live e2 and e3 land behind e5, then e4 and e5 are moved to the end in turn, which restores
    // the order. With e5 told, nothing is awaited, so the last e3 and e4 are plain repeats.
    expect(agent()?.events.map(({ id }) => id)).toEqual(['e2', 'e3', 'e4', 'e5']);
    expect(agent()?.status).toBe('completed');
  });
});
