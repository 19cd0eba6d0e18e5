/** The person at the desk: gets to see dialogs, and whatever would leave the application for another program. */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';

type Request = { kind: string } & Record<string, string>;

export interface Person {
  /** What the application has asked for, oldest first. */
  readonly asked: Request[];
  /** Goes to `startApplication`. */
  readonly environment: NodeJS.ProcessEnv;
  close(): void;
}

/** `answers` holds what they say to each kind of request; to all others they agree. */
export async function startPerson(answers: Record<string, object> = {}): Promise<Person> {
  const asked: Request[] = [];
  const server = createServer(async (request, response) => {
    const question = (await json(request)) as Request;
    asked.push(question);
    response.end(JSON.stringify(answers[question.kind] ?? {}));
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  return {
    asked,
    environment: { KAVU_TEST_DESK: `http://127.0.0.1:${(server.address() as AddressInfo).port}` },
    close: () => server.close(),
  };
}
