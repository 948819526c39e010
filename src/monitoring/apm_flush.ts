import { Lib } from '@/lib';
import { clearCompletedTransactions, getCompletedTransactions } from './apm';

/** Reports finished transactions every two seconds for as long as the app runs. */
export function start(): void {
  setTimeout(() => {
    flush();
    start();
  }, 2000);
}

function flush(): void {
  const completedTransactions = getCompletedTransactions();
  const transport = Lib()?.location;
  if (!transport || !completedTransactions.length) return;
  // Cleared whatever becomes of the post: a report is not worth a second try.
  clearCompletedTransactions();
  transport.post('server://user/apm', { completedTransactions, apm: true });
}
