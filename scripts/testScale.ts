import { createServer } from 'node:net';

/** Simulated network scale: sends a weight to each client every second, like real scales. */
const port = Number(process.argv[2] ?? 4567);

const scale = createServer(socket => {
  const weigh = () => socket.write(`${(1.25 + Math.random() / 100).toFixed(3)} kg\r\n`);
  weigh();
  const timer = setInterval(weigh, 1000);
  // Clients may disconnect while a weight is being sent.
  socket.on('error', () => {}).on('close', () => clearInterval(timer));
});
scale.listen(port, '127.0.0.1', () => console.log(`The test scale weighs at 127.0.0.1:${port}`));
