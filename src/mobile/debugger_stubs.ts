/** The debugger of web pages starts here. A phone has none. */
export function startDebugger(): void {}
export function addFields(): void {}
