/** Gives one user action an id, which the back end sends with the requests that it makes for that action. */
export async function withRequestId<Result>(
  action: string,
  run: (actionId: string) => Result | Promise<Result>,
): Promise<Result> {
  const random = Math.random().toString(36).slice(2, 8);
  return run(`${action}-${Date.now()}-${random}`);
}
