import { reportHandled } from '../../../shared/report-handled';

/** The body of a failed answer as it came; one that cannot be read counts as empty. */
export async function bodyText(answer: Response): Promise<string> {
  try {
    return await answer.text();
  } catch (error) {
    reportHandled(error);
    return '';
  }
}
