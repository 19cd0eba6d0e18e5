/** What a stream says whose reader has gone: a pipe in one way, a terminal in the other. */
const CLOSED = ['EPIPE', 'EIO'];

/**
 * A terminal that was closed while we run is no failure. Any other one is told once a stream: telling it writes to
 * the same streams, which would fail again without end.
 */
export function ignoreBrokenPipes(): void {
  for (const stream of [process.stdout, process.stderr]) {
    let isTold = false;
    stream.on('error', (error: NodeJS.ErrnoException) => {
      if (isTold || CLOSED.includes(error.code ?? '')) return;
      isTold = true;
      throw error;
    });
  }
}
