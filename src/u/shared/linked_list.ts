interface Node<T> {
  item: T;
  next?: Node<T>;
}

/** A queue that takes and gives in constant time. */
export class LinkedList<T> {
  length = 0;
  /** Null exactly while the list is empty. */
  links: { head: Node<T>; tail: Node<T> } | null = null;

  push(item: T): number {
    const node: Node<T> = { item };
    if (this.links) {
      this.links.tail.next = node;
      this.links.tail = node;
    } else this.links = { head: node, tail: node };
    this.length += 1;
    return this.length;
  }

  shift(): T | undefined {
    if (!this.links) return undefined;
    const { item, next } = this.links.head;
    if (next) this.links.head = next;
    else this.links = null;
    this.length -= 1;
    return item;
  }

  /** Takes items from the head as long as the predicate accepts them. */
  shift_while(accepts: (item: T) => boolean, callback: (item: T) => void): void {
    while (this.links && accepts(this.links.head.item)) callback(this.shift() as T);
  }

  peek(): T | undefined {
    return this.links?.head.item;
  }

  peek_each(fn: (item: T) => void): void {
    for (let node = this.links?.head; node; node = node.next) fn(node.item);
  }
}

/** A queue whose items expire `timeout` milliseconds after they came in. */
export class TimeoutLinkedList<T> {
  readonly list = new LinkedList<{ item: T; start_time: number }>();
  readonly timeout: number;
  readonly timeout_cb: (item: T) => void;
  /** At most one timer is set, for the entry that was the head when it was set. */
  #timer_is_set = false;

  constructor(timeout: number, timeout_cb: (item: T) => void) {
    this.timeout = timeout;
    this.timeout_cb = timeout_cb;
  }

  get length(): number {
    return this.list.length;
  }

  push(item: T): number {
    const start_time = Date.now();
    if (!this.#timer_is_set) this.start_timeout(start_time);
    return this.list.push({ item, start_time });
  }

  shift(): T | undefined {
    return this.list.shift()?.item;
  }

  start_timeout(start_time: number): void {
    this.#timer_is_set = true;
    setTimeout(() => this.#expire(), start_time + this.timeout - Date.now());
  }

  #expire(): void {
    const now = Date.now();
    try {
      this.list.shift_while(
        (entry) => entry.start_time + this.timeout <= now,
        (entry) => this.timeout_cb(entry.item),
      );
    } finally {
      const head = this.list.peek();
      if (head) this.start_timeout(head.start_time);
      else this.#timer_is_set = false;
    }
  }
}
