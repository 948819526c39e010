/** A browser announces its connection itself, by its events "online" and "offline". */
export function on_connection_report(_listener: (is_connected: boolean | null) => void): void {}
