export function startUserEventStreamLoop(): void {}
export function stopUserEventStreamLoop(): void {}
