import { areaState } from '../service';

interface PanelAnswer {
  llm_tabs?: unknown[];
  adhoc_tabs?: unknown[];
}

const ANSWER_LIMIT_MS = 5000;

/** What an application answered when an agent asked which tabs are open. */
class PanelAnswers {
  private readonly expected = new Map<string, (answer: PanelAnswer) => void>();

  /** Without an answer in time there are no tabs. */
  expect(requestId: string): Promise<PanelAnswer> {
    return new Promise((resolve) => {
      const timer = setTimeout(() => this.take(requestId, {}), ANSWER_LIMIT_MS);
      this.expected.set(requestId, (answer) => {
        clearTimeout(timer);
        resolve(answer);
      });
    });
  }

  take(requestId: string, answer: PanelAnswer): void {
    this.expected.get(requestId)?.(answer);
    this.expected.delete(requestId);
  }
}

export const panelAnswersOf = areaState(() => new PanelAnswers());
