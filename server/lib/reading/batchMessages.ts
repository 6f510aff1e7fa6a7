/**
 * Collects messages and sends them together after the current events have been handled, because writing to another
 * process costs more than the message.
 */
export function batchMessages<Message>(send: (messages: Message[]) => void) {
  let batch: Message[] = [];
  const sendBatch = () => {
    const messages = batch;
    batch = [];
    send(messages);
  };
  return (message: Message) => {
    if (batch.length === 0) setImmediate(sendBatch);
    batch.push(message);
  };
}
