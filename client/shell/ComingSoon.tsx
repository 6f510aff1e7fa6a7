import icon from '../../public/icon.svg';

/** Stands in the door until the sign-in page takes its place. */
export function ComingSoon() {
  return (
    <main className="coming-soon">
      <h1>
        <img src={icon} alt="" />
        Vantiro
      </h1>
      <p>Las pantallas de tu tienda están en camino.</p>
    </main>
  );
}
