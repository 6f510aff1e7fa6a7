/** A location in a table, with where it is. */
export const PlaceCell = ({ place }: { place: { name: string; address: string | null } | null }) => (
  <>
    {place?.name}
    {place?.address && <p className="small-note cut">{place.address}</p>}
  </>
);
