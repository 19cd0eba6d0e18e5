/*
 * Gives the file in view its editing state and the actions to begin, change, save and cancel. The
 * text being edited lives in the panel store under a key made from path, workspace and thread,
 * while progress and problems live in local state under the same key. Begin and save go through
 * one runner, which marks the work as started, then clears the mark or leaves a message in its
 * place.
 */
import { useState } from 'react';
import { errorText } from '../../../shared/error-text';
import { reportHandled } from '../../../shared/report-handled';
import { announce } from '../../lib/announce';
import { fileBaseName } from '../../lib/format';
import { refreshFiles, useAppStore } from '../../store/useAppStore';
import { fileKey, usePanelStore } from '../../store/usePanelStore';
import type { TextEdit } from '../viewer/CodeEditor';

interface EditedFile {
  path: string;
  absolutePath?: string;
  workspace?: string;
  threadId: string;
}

interface FileEditing {
  /** Absent while the file is only read. */
  edit: TextEdit | undefined;
  isBeginning: boolean;
  begin: () => void;
  /** What went wrong last. */
  problem: string | undefined;
}

/**
 * Either work or a problem, so starting again drops the last message.
 */
type Progress = { doing: 'begin' | 'save' } | { problem: string };

/** Editing one file after another: each keeps its own text, progress and problem while another one is in view. */
export function useFileEdit(file: EditedFile | null, write: (text: string) => Promise<void>): FileEditing {
  const key = file ? fileKey(file.path, file.workspace, file.threadId) : '';
  const held = usePanelStore(({ fileEdits }) => fileEdits[key]);
  const [progressByKey, setProgress] = useState<Record<string, Progress | undefined>>({});
  const progress = progressByKey[key];
  const doing = progress && 'doing' in progress ? progress.doing : undefined;

  const run = async (what: 'begin' | 'save', failure: string, work: () => Promise<void>) => {
    // The key belongs to the render that started the work, so a save that fails after the user has
    // moved to another file still leaves its message with the first one.
    const set = (value?: Progress) => setProgress((all) => ({ ...all, [key]: value }));
    set({ doing: what });
    try {
      await work();
      set();
    } catch (error) {
      reportHandled(error);
      set({ problem: `${failure}: ${errorText(error, 'unknown error')}` });
    }
  };
  const save = async (text: string) => {
    // A rejected write ends the function here: nothing is announced or refreshed, and the runner
    // records the failure.
    await write(text);
    if (!file) return;
    announce(`${fileBaseName(file.path)} is saved.`);
    const isOpen = file.threadId === useAppStore.getState().activeSessionId;
    refreshFiles(file.threadId, isOpen, () => [file.absolutePath ?? file.path]);
  };
  const { beginFileEdit, setFileEdit, endFileEdit } = usePanelStore.getState();

  return {
    edit: held && {
      ...held,
      saving: doing === 'save',
      change: (text) => setFileEdit(key, text),
      save: (text) => void run('save', 'Save failed', () => save(text)),
      cancel: () => {
        endFileEdit(key);
        setProgress((all) => ({ ...all, [key]: undefined }));
      },
    },
    isBeginning: doing === 'begin',
    begin: () => {
      if (file) void run('begin', 'Cannot edit', () => beginFileEdit(file.path, file.workspace, file.threadId));
    },
    problem: progress && 'problem' in progress ? progress.problem : undefined,
  };
}
