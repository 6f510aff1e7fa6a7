import { createServer } from 'node:net';

/** Stands in for a scale on the network: whoever connects gets a weight each second, as real ones send it. */
const port = Number(process.argv[2] ?? 4567);

const scale = createServer(socket => {
  const weigh = () => socket.write(`${(1.25 + Math.random() / 100).toFixed(3)} kg\r\n`);
  weigh();
  const timer = setInterval(weigh, 1000);
  // Whoever has read enough hangs up in the middle of it.
  socket.on('error', () => {}).on('close', () => clearInterval(timer));
});
scale.listen(port, '127.0.0.1', () => console.log(`The test scale weighs at 127.0.0.1:${port}`));
